/*
 * Runs the reporter against a local HTTP server that keeps the path and body of the request it
 * gets. The assertions then take the envelope apart line by line, so the address, the masking and
 * the order of the stack are checked as they go over the wire.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, it } from 'vitest'
import { createErrorReporter } from './error-reports'

it('sends an error with its stack and without secrets', async () => {
  let address = ''
  let body = ''
  const service = createServer(async (request, reply) => {
    address = request.url ?? ''
    body = await text(request)
    reply.end()
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(service, 'listening')
  const { port } = service.address() as AddressInfo

  const context = { release: '6.2.2', tags: { type: 'main' } }
  const report = createErrorReporter(`http://publickey@127.0.0.1:${port}/42`, context)
  await report(new TypeError('refused: token=abcdef123456'))
  service.close()

  expect(address).toBe('/api/42/envelope/?sentry_version=7&sentry_key=publickey')
  const [header, kind, event] = body.split('\n').map(line => JSON.parse(line))
  expect(kind).toEqual({ type: 'event' })
  expect(event).toMatchObject({ ...context, environment: 'production', event_id: header.event_id })
  const [exception] = event.exception.values
  expect(exception).toMatchObject({ type: 'TypeError', value: 'refused: token=***' })
  // The error is created in this file, so its innermost call must come last.
  expect(exception.stacktrace.frames.at(-1).filename).toContain('error-reports.test.ts')
})
