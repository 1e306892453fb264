import type { IncomingMessage } from 'node:http'
import { ServiceError } from './core/errors'
import { readBody } from './core/http'

/**
 * Parses a crash report for the console's log: an envelope of events (one JSON record per line), or a
 * minidump.
 */
export async function receiveReport(request: IncomingMessage, path: string): Promise<unknown> {
  const [, project, kind] = /^\/api\/(\w+)\/(envelope|minidump)\/$/.exec(path) ?? []
  if (request.method !== 'POST' || !kind) throw new ServiceError(404, 'no reports here', { status: 404 })
  const body = await readBody(request)
  if (kind === 'minidump') return { project, bytes: body.length }
  const [header, ...parts] = body.toString().trim().split('\n')
  if (!header || parts.length % 2) throw new ServiceError(400, 'not an envelope', { status: 400 })
  const events = parts.filter((_part, place) => place % 2 === 1)
  return { project, events: events.map(event => JSON.parse(event) as unknown) }
}
