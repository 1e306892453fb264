/*
 * Turns a caught value into an event and posts it as an envelope. The address and context are
 * fixed when the reporter is created, so another user or server needs a new reporter. Each report
 * then gets its own id, time and parsed stack.
 */
import { packageManifest } from './manifest'
import { maskSecrets } from './mask-secrets'
import type { ServerInfo } from './records/server'
import type { User } from './records/user'

/** Context attached to every reported error. */
export interface ErrorContext {
  release: string
  tags: Record<string, string>
  user?: { id: string; username: string }
}

/** `type` distinguishes main-process errors from page errors. */
export const errorContext = (
  type: 'main' | 'renderer',
  { serverInfo, user }: { serverInfo: ServerInfo; user: User | null },
): ErrorContext => ({
  release: packageManifest.version,
  tags: { tag: packageManifest.version, env: serverInfo.name, type },
  user: user ? { id: String(user.id), username: user.name } : undefined,
})

export type ErrorReporter = (error: unknown) => Promise<void>

/**
 * Reports errors to the crash-report service that `dsn` names, as "https://KEY@HOST/PATH/PROJECT". Without
 * one nothing is ever sent.
 */
export function createErrorReporter(
  dsn: string,
  context: ErrorContext,
  send: (address: string, request: { method: string; body: string }) => Promise<unknown> = fetch,
): ErrorReporter {
  // Returns before the URL parser, which throws on an empty string.
  if (!dsn) return async () => {}
  const { username: key, protocol, host, pathname } = new URL(dsn)
  // Splits at the last slash: "/42" gives an empty path and project "42", "/a/42" gives "/a" and
  // "42".
  const [, path, project] = /^(.*)\/(\w+)$/.exec(pathname) ?? []
  const address = `${protocol}//${host}${path}/api/${project}/envelope/?sentry_version=7&sentry_key=${key}`

  return async error => {
    const event_id = crypto.randomUUID().replaceAll('-', '')
    const event = {
      event_id,
      timestamp: Date.now() / 1000,
      level: 'error',
      environment: 'production',
      ...context,
      exception: { values: [describeError(error)] },
    }
    try {
      // One JSON document per line: header, item type, event. Line breaks inside strings are
      // escaped by the serializer, so they can't split a line.
      const body = [{ event_id }, { type: 'event' }, event].map(part => JSON.stringify(part)).join('\n')
      await send(address, { method: 'POST', body })
    } catch (reason) {
      // A failed send ends here instead of rejecting, so it doesn't become another error to
      // report.
      console.warn('An error report could not be sent:', reason)
    }
  }
}

function describeError(error: unknown) {
  // A thrown non-error, such as a string, becomes the message; its stack then starts here, not
  // where it was thrown.
  const { name, message, stack = '' } = error instanceof Error ? error : new Error(String(error))
  // "at load (file:///app/main.js:12:5)", with the innermost call first; the service wants it last.
  const calls = [...stack.matchAll(/^ +at (?:(.+) \()?(.+):(\d+):(\d+)\)?$/gm)]
  // A call without parentheses has no function name; the undefined field is left out of the JSON.
  const frames = calls.reverse().map(([, name, filename, line, column]) => ({
    function: name,
    filename,
    lineno: Number(line),
    colno: Number(column),
  }))
  return { type: name, value: maskSecrets(message), stacktrace: { frames } }
}
