import { release } from 'node:os'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { Caller } from '../../service/caller'
import type { RequestEntry } from '../../service/core/journal'
import { startClient, type ClientUnderTest } from '../support/client'
import { signIn } from '../support/sign-in'

let client: ClientUnderTest
let console: Caller

beforeAll(async () => {
  client = await startClient()
  console = new Caller(client.service.address)
  await signIn(client)
})
afterAll(() => client?.stop())

/** The newest call of a path that has arrived at the service. */
async function lastCall(path: string): Promise<RequestEntry> {
  return (await client.requests(path)).at(-1)!
}

async function bearerOf(page: Page): Promise<unknown> {
  await page.evaluate('request.get(API.user_info)')
  return (await lastCall('/api/v3/user/basic-info')).headers['authorization']
}

it('says who is calling, and a search text arrives as it was typed', async () => {
  const search = '50% of R&D + #1 王'
  await client.page.evaluate(`request.get(API.user_info, { search: ${JSON.stringify(search)}, page: 1 })`)
  const call = await lastCall('/api/v3/user/basic-info')
  expect(call.query).toEqual({ search, page: '1' })
  expect(call.headers).toMatchObject({
    ovbz: 'lmr',
    'desktop-v': 'v2',
    'x-client': 'desktop',
    authorization: expect.stringMatching(/^Bearer \S+$/),
    cookie: expect.stringContaining('sid='),
  })
})

it('a renewed token goes out with the next call, and then with those of other windows', async () => {
  await client.page.evaluate(`bridge.send('index-open-setting', { router: 'nonsupport' })`)
  const other = await client.window('#nonsupport')
  await other.waitForFunction(() => performance.getEntriesByName('page-usable').length > 0)
  const before = await bearerOf(client.page)

  await client.page.evaluate(`request.post(API.index.lesson_checkin, { inviteCode: 'WL7A2', source: 10 })`)
  const renewed = await bearerOf(client.page)
  expect(renewed).not.toBe(before)
  expect(await bearerOf(other)).not.toBe(renewed)

  await client.page.evaluate(
    `bridge.send('store-dispatch', { type: 'setAuth', payload: session.Authorization })`,
  )
  await expect.poll(() => bearerOf(other)).toBe(renewed)
})

it('reports the page that it shows', async () => {
  await client.page.evaluate(`location.hash = '/nonsupport?from=test'`)
  await expect
    .poll(async () => (await lastCall('/video-log/log/track/'))?.body, { timeout: 5000 })
    .toMatchObject({
      data: {
        event: 'page_view',
        os_version: release(),
        properties: { url: expect.stringContaining('from=test') },
      },
    })
})

const userInfo = '/api/v3/user/basic-info'

/** Calls once and tells how the call ended for the page, and how often it was told to sign out. */
const outcome = `(async () => {
  let signOuts = 0
  session.goLogoutCallback = () => signOuts++
  const ends = await request.get(API.user_info, {}, {}, { timeout: 500 }).then(
    reply => (reply ? { code: reply.code } : 'without a reply'),
    error => ({ refused: error.response?.status ?? error.status ?? error.code }),
  )
  return { ends, signOuts }
})()`

const outcomes = [
  { made: { code: 50023 }, ends: { code: 50023 }, signOuts: 0 },
  { made: { code: 50000 }, ends: 'without a reply', signOuts: 1 },
  { made: { code: 401 }, ends: { refused: 200 }, signOuts: 2 },
  { made: { status: 201 }, ends: { refused: 201 }, signOuts: 0 },
  { made: { status: 401 }, ends: { refused: 401 }, signOuts: 0 },
  { made: { status: 500 }, ends: { refused: 500 }, signOuts: 0 },
  { made: { delayMs: 1000 }, ends: { refused: 'ECONNABORTED' }, signOuts: 0 },
]
it.each(outcomes)('a call that meets $made ends $ends, signing out $signOuts times', async row => {
  await console.post('/_control/fail', { path: userInfo, ...row.made })
  expect(await client.page.evaluate(outcome)).toEqual({ ends: row.ends, signOuts: row.signOuts })
})

it.each(['redirect', 'web_redirect'])('a reply with op "%s" signs out', async op => {
  const headers = {
    'Access-Control-Allow-Origin': 'http://app.localhost',
    'Access-Control-Allow-Credentials': 'true',
  }
  await client.page.route(`**${userInfo}`, route => route.fulfill({ json: { op }, headers }), { times: 1 })
  expect(await client.page.evaluate(outcome)).toEqual({ ends: 'without a reply', signOuts: 1 })
})

it('a cancelled call is refused', async () => {
  await console.post('/_control/fail', { path: userInfo, delayMs: 1000 })
  const refusal = client.page.evaluate(`(() => {
    const button = new AbortController()
    setTimeout(() => button.abort(), 50)
    return request.get(API.user_info, {}, {}, { signal: button.signal }).catch(error => error.code)
  })()`)
  expect(await refusal).toBe('ERR_CANCELED')
})
