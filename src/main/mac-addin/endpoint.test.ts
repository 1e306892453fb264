/*
 * Starts a real server for each test and talks to it over HTTP, because the endpoint decides by
 * raw headers and by how a body arrives. `received` holds the messages that were handed on, and
 * `onRequest` counts the requests that got past the header checks; the answer is "ok" in either
 * case.
 */
import { once } from 'node:events'
import { request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createEndpoint } from './endpoint'

async function listen() {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const received: { op: string }[] = []
  const onRequest = vi.fn()
  const endpoint = createEndpoint({ onRequest, onMessage: message => received.push(message) })
  await once(endpoint.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void endpoint.close())
  const { port } = endpoint.address() as AddressInfo

  async function send(body: string | undefined, { path = '/', headers = {} } = {}): Promise<string> {
    const method = body === undefined ? 'GET' : 'POST'
    // `agent: false` gives each call a fresh agent that sends `Connection: close`. With an agent
    // that keeps connections, the endpoint would ignore the messages.
    const call = request({ host: '127.0.0.1', port, path, method, headers, agent: false }).end(body)
    const [response] = (await once(call, 'response')) as [NodeJS.ReadableStream]
    return text(response)
  }
  return { send, received, onRequest }
}

it('takes posts and addresses, and always answers "ok"', async () => {
  const { send, received, onRequest } = await listen()
  // About 9 MB in UTF-8, at three bytes a character, so the body comes in many pieces, which may
  // split a character.
  const large = JSON.stringify({ op: 'large', text: '林'.repeat(3_000_000) })
  const answers = [
    await send('{"op":"xintiao"}'),
    await send(undefined, { path: '/any?{"op":"a?b"}' }),
    await send(large),
    await send('{"op":""}'),
    await send('nonsense'),
    await send(undefined, { path: '/' }),
  ]
  expect(new Set(answers)).toEqual(new Set(['ok']))
  expect(received.map(({ op }) => op)).toEqual(['xintiao', 'a?b', 'large'])
  // Nonsense and empty messages count too, as `onRequest` runs before the text is read.
  expect(onRequest).toHaveBeenCalledTimes(6)
})

it('reads numbers that come as text', async () => {
  const { send, received } = await listen()
  await send('{"op":"slidenav","to":"3","pptsid":"256"}')
  // `pptsid` stays text, since it is not among the number fields.
  expect(received).toEqual([{ op: 'slidenav', to: 3, pptsid: '256' }])
})

it.for([
  ['a kept connection', { Connection: 'keep-alive' }],
  ['a web page', { Origin: 'https://site.example' }],
  ['a picture in a web page', { 'Sec-Fetch-Site': 'cross-site' }],
  ['a name that leads here', { Host: 'site.example:9008' }],
] as [string, Record<string, string>][])('ignores a message from %s', async ([, headers]) => {
  const { send, received, onRequest } = await listen()
  expect(await send('{"op":"settings"}', { headers })).toBe('ok')
  // Refused before `onRequest`, so such a request does not even count.
  expect([received, onRequest.mock.calls]).toEqual([[], []])
})
