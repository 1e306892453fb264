// @vitest-environment jsdom
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { cancelRequests, cancelTokenRegistry, isCancelled, request } from './request'
import { session } from './session'

type Answer = (response: ServerResponse) => void

/**
 * Each test sets how the server replies; `seen` and `body` then tell what arrived, `body` only for
 * the latest request.
 */
let answer: Answer
let seen: IncomingMessage[]
let body: string
let host: string

const json =
  (content: unknown, status = 200, headers = {}): Answer =>
  response =>
    response.writeHead(status, headers).end(JSON.stringify(content))

const server = createServer(async (incoming, response) => {
  // The page has another origin than this server, so the custom headers make the client ask with
  // OPTIONS first. These requests are answered before `seen` is filled, or they would shift its
  // indexes. `set-auth` has to be exposed, or the page could not read it.
  response.setHeader('Access-Control-Allow-Origin', '*')
  response.setHeader('Access-Control-Allow-Headers', 'authorization,content-type,ovbz,desktop-v,x-client')
  response.setHeader('Access-Control-Allow-Methods', 'GET,POST,DELETE')
  response.setHeader('Access-Control-Expose-Headers', 'set-auth')
  if (incoming.method === 'OPTIONS') return response.end()
  seen.push(incoming)
  body = ''
  // The body is read to its end before the reply, so it is complete once the call has resolved.
  for await (const piece of incoming) body += piece
  answer(response)
})

beforeAll(async () => {
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

// The callback is removed too, so a sign-out in one test cannot call the mock of another.
beforeEach(() => {
  seen = []
  answer = json({ code: 0, data: 'fine' })
  session.goLogoutCallback = undefined
})

it('sends what identifies the client, and a JSON body', async () => {
  await request.post(`${host}/a`, { lessonId: 7 })
  expect(seen[0]?.headers).toMatchObject({ ovbz: 'lmr', 'desktop-v': 'v2', 'x-client': 'desktop' })
  expect(JSON.parse(body)).toEqual({ lessonId: 7 })
  await request.delete(`${host}/a`)
  // A DELETE without parameters still sends an empty JSON object.
  expect([seen[1]?.method, body]).toEqual(['DELETE', '{}'])
})

/**
 * An undefined value is left out, but null is sent as text. A space becomes "%20", not "+", and a
 * path that already has a query is continued with "&".
 */
const queries: [string, object | undefined, string][] = [
  ['/a', undefined, '/a'],
  ['/a', {}, '/a'],
  ['/a', { a: 1, b: undefined, c: null }, '/a?a=1&c=null'],
  ['/a', { q: 'R&D #1 + 50%', name: '王' }, '/a?q=R%26D%20%231%20%2B%2050%25&name=%E7%8E%8B'],
  ['/a?id=3', { page: 2 }, '/a?id=3&page=2'],
]
it.each(queries)('asks %s with %j as %s', async (path, params, expected) => {
  await request.get(host + path, params)
  expect(seen[0]?.url).toBe(expected)
})

describe('the bearer token', () => {
  // Each call shows the token from the replies before it: none at first, then "first", then
  // "second". The reply to the third call brings no token, so the stream and whatever follows
  // would keep "second" until it is emptied.
  it('comes from a reply and goes out with every later call, streams too', async () => {
    answer = json({ code: 0 }, 200, { 'set-auth': 'first' })
    await request.post(`${host}/checkin`)
    answer = json({ code: 0 }, 200, { 'set-auth': 'second' })
    await request.get(`${host}/a`)
    answer = json({ code: 0 })
    await request.stream(`${host}/chat`)
    session.Authorization = ''
    await request.get(`${host}/a`)
    expect(seen.map(call => call.headers.authorization)).toEqual([
      undefined,
      'Bearer first',
      'Bearer second',
      'Bearer second',
    ])
  })
})

describe('a reply', () => {
  // With `resolves: true` the caller gets the reply, with `undefined` it gets nothing, though the
  // promise still resolves. `rejects: 'answer'` means the rejection is the response itself, and
  // `'failure'` an error that holds it as `response`. So code 401 under status 200 and status 401
  // reach the caller in different shapes, and only the first signs out.
  const cases = [
    { name: 'success', status: 200, reply: { code: 0, data: 1 }, resolves: true, signOuts: 0, lines: 0 },
    {
      name: 'an error for the page',
      status: 200,
      reply: { code: 50023 },
      resolves: true,
      signOuts: 0,
      lines: 0,
    },
    { name: 'signed out', status: 200, reply: { code: 50000 }, resolves: undefined, signOuts: 1, lines: 0 },
    { name: 'redirect', status: 200, reply: { op: 'redirect' }, resolves: undefined, signOuts: 1, lines: 0 },
    {
      name: 'web redirect',
      status: 200,
      reply: { op: 'web_redirect' },
      resolves: undefined,
      signOuts: 1,
      lines: 0,
    },
    { name: 'code 401', status: 200, reply: { code: 401 }, rejects: 'answer', signOuts: 2, lines: 0 },
    { name: 'created', status: 201, reply: { code: 0 }, rejects: 'answer', signOuts: 0, lines: 0 },
    { name: 'status 401', status: 401, reply: { code: 401 }, rejects: 'failure', signOuts: 0, lines: 1 },
    { name: 'status 500', status: 500, reply: {}, rejects: 'failure', signOuts: 0, lines: 1 },
  ]
  for (const { name, status, reply, signOuts, lines, ...expected } of cases) {
    it(`${name}: ${expected.rejects ? `is refused with the ${expected.rejects}` : 'comes back'}`, async () => {
      const log = vi.spyOn(console, 'error').mockImplementation(() => {})
      const signOut = vi.fn<() => void>()
      session.goLogoutCallback = signOut
      answer = json(reply, status)

      // Both endings become a value, so a call that rejects where it should resolve fails the
      // comparison below and shows its error.
      const outcome = await request.get(`${host}/a`, { token: 'abc' }).then(
        value => ({ value }),
        error => ({ error }),
      )
      if (expected.rejects === 'answer') expect(outcome).toMatchObject({ error: { status, data: reply } })
      else if (expected.rejects)
        expect(outcome).toMatchObject({ error: { response: { status, data: reply } } })
      else expect(outcome).toEqual({ value: expected.resolves && reply })
      expect(signOut).toHaveBeenCalledTimes(signOuts)
      expect(log).toHaveBeenCalledTimes(lines)
      // The first argument is skipped. The token from the query has to be masked in the logged
      // address.
      if (lines) expect(log.mock.lastCall?.slice(1)).toEqual([`${host}/a?token=***`, 'http status:', status])
      log.mockRestore()
    })
  }
})

// The pause between the pieces gives the client time to report the first one alone. Each report
// holds the whole text so far, so a receiver replaces what it had and doesn't append.
it('a stream reports the text received so far', async () => {
  answer = response => {
    response.write('{"piece":1}')
    setTimeout(() => response.end('{"piece":2}'), 150)
  }
  const texts: string[] = []
  await request.stream(`${host}/chat`, {}, {}, text => texts.push(text))
  expect(texts[0]).toBe('{"piece":1}')
  expect(texts.at(-1)).toBe('{"piece":1}{"piece":2}')
})

it('a call that times out rejects, with no other effect', async () => {
  // Never replies, so only the 50 ms limit can end the call.
  answer = () => {}
  await expect(request.get(`${host}/a`, {}, {}, { timeout: 50 })).rejects.toMatchObject({
    code: 'ECONNABORTED',
  })
})

it('only the call after `isCancel` can be cancelled', async () => {
  const waiting: ServerResponse[] = []
  answer = response => waiting.push(response)
  // The mark holds for one call: the first request uses it up, so the second isn't registered.
  session.isCancel = true
  const marked = request.post(`${host}/publish`)
  const other = request.post(`${host}/other`)
  // Both requests have to be under way, so that the cancellation meets one that the server already
  // has.
  await vi.waitFor(() => expect(waiting).toHaveLength(2))
  expect(cancelTokenRegistry.size).toBe(1)

  cancelRequests()
  const error = await marked.catch(error => error)
  expect(isCancelled(error)).toBe(true)
  expect(cancelTokenRegistry.size).toBe(0)
  // Both are answered, also the cancelled one, which no longer has a listener. The other has to
  // come through untouched.
  for (const response of waiting) json({ code: 0 })(response)
  expect(await other).toEqual({ code: 0 })
})
