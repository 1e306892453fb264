import { maskSecrets } from '@/shared/mask-secrets'
import { bridge } from './bridge'

/** Copies the page's `console.log` and `console.error` output to the log file. */
export function setupRendererLog(): void {
  copyToFile('log', 'info')
  copyToFile('error', 'error')
  // The browser already writes uncaught errors to the console.
  window.addEventListener('error', ({ error, message }) => send('error', [error ?? message]))
  window.addEventListener('unhandledrejection', ({ reason }) => send('error', [reason]))
}

function copyToFile(method: 'log' | 'error', level: 'info' | 'error'): void {
  const write = console[method]
  console[method] = (...args: unknown[]) => {
    write.apply(console, args)
    send(level, args)
  }
}

const send = (level: 'info' | 'error', args: unknown[]) =>
  bridge.send('renderer-log', { level, text: maskSecrets(logText(args)) })

/** Formats the arguments of a console call. Each "%s" in the first is replaced by the next argument. */
function logText([first, ...rest]: unknown[]): string {
  const begin =
    typeof first === 'string'
      ? first.replace(/%s/g, sign => (rest.length ? asText(rest.shift()) : sign))
      : asText(first)
  return [begin, ...rest.map(asText)].join(' ')
}

function asText(value: unknown): string {
  if (value instanceof Error) return value.stack ?? String(value)
  if (typeof value !== 'object' || value === null) return String(value)
  try {
    return JSON.stringify(value, (_key, inner) => (inner instanceof Error ? asText(inner) : inner), 2)
  } catch {
    return String(value) // circular reference
  }
}
