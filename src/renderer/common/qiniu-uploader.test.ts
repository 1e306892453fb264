// @vitest-environment jsdom
import { deployment } from '@/shared/deployment'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { publicAddress, qiniuUploader, uploadPicture, type UploadProgress } from './qiniu-uploader'
import { request } from './request'

// The pauses between attempts are not what is tested here.
vi.mock('./common-utils', async original => ({ ...(await original<object>()), sleep: async () => {} }))

/**
 * The last part of an upload token is its policy in Base64, from which qiniu-js reads the bucket,
 * so it has to be decodable.
 */
const policy = btoa(JSON.stringify({ scope: 'cms-attachment', deadline: 0 }))
const file = new File(['what the file holds'], 'board.txt', { type: 'text/plain' })

/** The storage's responses in order; the last one repeats. */
let answers: number[]
/** In milliseconds, before each response. */
let silence = 0
/**
 * Holds the bodies of POST requests only, so its length is the number of attempts.
 */
let bodies: string[]

const storage = createServer(async (incoming, response) => {
  let body = ''
  for await (const piece of incoming) body += piece
  if (incoming.method === 'POST') bodies.push(body)
  const status = incoming.method === 'POST' ? (answers.length > 1 ? answers.shift()! : answers[0]!) : 200
  // Lets the time pass while the request is still open. With 100 s, the first attempt exceeds its
  // 60 s and is given up with code 0; the second may take 120 s and succeeds.
  if (silence) vi.advanceTimersByTime(silence)
  // The key comes back from the form that was sent, because `send` resolves with the key in the
  // reply.
  const key = /name="key"\r\n\r\n(.*)\r\n/.exec(body)?.[1]
  response.writeHead(status, { 'Access-Control-Allow-Origin': '*' }).end(JSON.stringify({ key }))
})

beforeAll(async () => {
  await new Promise<void>(listening => storage.listen(0, '127.0.0.1', listening))
  // Port 0 lets the system pick a free one, so the address is known only now. `send` reads it at
  // each attempt, so changing it here is early enough.
  const upload = `http://127.0.0.1:${(storage.address() as AddressInfo).port}/`
  Object.assign(deployment.objectStorage, { upload })
})
afterAll(() => storage.close())

let tokens: number
// Without a token, the first attempt of each test has to fetch one. The tokens are numbered, so a
// body shows which one it was sent with.
beforeEach(() => {
  bodies = []
  tokens = 0
  qiniuUploader.uptoken = ''
  vi.spyOn(request, 'post').mockImplementation(async () => ({
    data: { token: `ak:sign${++tokens}:${policy}` },
  }))
})

it('fetches a token, reports progress and returns the address', async () => {
  answers = [200]
  const shares: number[] = []
  const address = await uploadPicture(file, ({ total }: UploadProgress) => shares.push(total.percent))
  // The 13 digits are the `Date.now()` that `objectKey` puts before the file name.
  expect(address).toMatch(/^https:\/\/files\.lumora\.example\/\d{13}board\.txt$/)
  expect(bodies[0]).toContain('what the file holds')
  expect(bodies[0]).toContain('ak:sign1:')
  expect(shares.at(-1)).toBe(100)
})

/**
 * A lasting 500 takes the first attempt and three retries. 413 is not temporary, so it ends at
 * once. 401 empties `uptoken`, so the second attempt fetches a second token.
 */
const outcomes = [
  { name: 'fails twice', answers: [500, 503, 200], called: 'complete', attempts: 3 },
  { name: 'fails for good', answers: [500], called: 'error', attempts: 4 },
  { name: 'refuses the file', answers: [413], called: 'error', attempts: 1 },
  { name: 'needs 100 s', answers: [200], silence: 100_000, called: 'complete', attempts: 2 },
  { name: 'finds the token too old', answers: [401, 200], called: 'complete', attempts: 2, tokens: 2 },
]
it.each(outcomes)('when the storage $name, the caller hears "$called"', async outcome => {
  answers = [...outcome.answers]
  silence = outcome.silence ?? 0
  const error = vi.fn()
  const complete = vi.fn()
  // Only timeouts are faked, so the real HTTP exchange goes on while the storage moves the clock
  // for the silence limit.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await qiniuUploader.uploadFile(file, { next: () => {}, error, complete })
  expect({ error, complete }[outcome.called]).toHaveBeenCalledOnce()
  // Together with the line above: the expected handler is called once and the other not at all.
  expect(error.mock.calls.length + complete.mock.calls.length).toBe(1)
  expect(bodies).toHaveLength(outcome.attempts)
  expect(tokens).toBe(outcome.tokens ?? 1)
})

it('a file name cannot break the address', () => {
  expect(publicAddress('17板书 #1?.png')).toBe('https://files.lumora.example/17板书%20%231%3F.png')
})
