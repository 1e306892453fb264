/*
 * Checks the `request` object that the client's pages use for calls to the service: what it sends,
 * and how it settles when a reply is odd, late or refused. The calls are written as strings and
 * run inside the page, where `request`, `API` and `session` are globals. What was sent is then
 * read from the service's record of requests, and bad replies are arranged beforehand with
 * `school.fail` or a route in the browser. The tests share the `idle` client, because a call made
 * by the page itself could be mistaken for the latest one or use up an arranged fault.
 */
import { release } from 'node:os'
import type { Page } from 'playwright-core'
import type { RequestEntry } from '../../service/core/journal'
import type { ClientUnderTest } from '../support/client'
import { expect, it as base } from '../support/fixtures'
import { signIn } from '../support/sign-in'

const it = base.extend<{ idle: ClientUnderTest }>({
  /** Signed in, on a page that makes no requests of its own. */
  idle: async ({ client }, use) => {
    // The page has to be up before signing in, and it stays open afterwards, so tests can go
    // straight to `page.evaluate`.
    await client.open('/nonsupport')
    await client.button('返回').waitFor()
    await signIn(client)
    await use(client)
  },
})

const userInfo = '/api/v3/user/basic-info'

/** The latest request to a path that has reached the service. */
async function lastCall(client: ClientUnderTest, path: string): Promise<RequestEntry> {
  // The `!` only quiets the type check. With no request so far the result is undefined, so a
  // caller that may come too early has to allow for that.
  return (await client.requests(path)).at(-1)!
}

async function bearerOf(client: ClientUnderTest, page: Page): Promise<unknown> {
  // `evaluate` waits for the promise of the call, so the request is in the record before it is
  // read.
  await page.evaluate('request.get(API.user_info)')
  return (await lastCall(client, userInfo)).headers['authorization']
}

it('says who is calling, and a search text arrives as it was typed', async ({ idle: client }) => {
  // Each of these signs has a meaning in an address. Sent as typed, the text would be split at `&`
  // and cut off at `#`, and `+` could come back as a space.
  const search = '50% of R&D + #1 王'
  await client.page.evaluate(`request.get(API.user_info, { search: ${JSON.stringify(search)}, page: 1 })`)
  const call = await lastCall(client, userInfo)
  // The page was given as the number 1 and arrives as '1', since a query carries text.
  expect(call.query).toEqual({ search, page: '1' })
  expect(call.headers).toMatchObject({
    ovbz: 'lmr',
    'desktop-v': 'v2',
    'x-client': 'desktop',
    authorization: expect.stringMatching(/^Bearer \S+$/),
    cookie: expect.stringContaining('sid='),
  })
})

it('a renewed token goes out with the next call, and then with those of other windows', async ({
  idle: client,
}) => {
  await client.send('index-open-setting', { router: 'nonsupport' })
  const other = await client.window('#nonsupport')
  // The second window is used only after its `page-usable` mark, as `bearerOf` needs the page's
  // globals.
  await other.waitForFunction(() => performance.getEntriesByName('page-usable').length > 0)
  const before = await bearerOf(client, client.page)

  await client.page.evaluate(`request.post(API.index.lesson_checkin, { inviteCode: 'GS8E6', source: 10 })`)
  // The check-in has changed the token in this window. The other window still sends a different
  // one, which shows that a renewed token does not spread by itself.
  const renewed = await bearerOf(client, client.page)
  expect(renewed).not.toBe(before)
  expect(await bearerOf(client, other)).not.toBe(renewed)

  // Handing the token to the store through the bridge is what brings it to the other window. That
  // takes a moment, hence the poll.
  await client.page.evaluate(
    `bridge.send('store-dispatch', { type: 'setAuth', payload: session.Authorization })`,
  )
  await expect.poll(() => bearerOf(client, other)).toBe(renewed)
})

it('reports the page that it shows', async ({ idle: client }) => {
  await client.open('/nonsupport?from=test')
  // The page sends this report on its own, so there may be no request yet when the poll first
  // looks.
  await expect
    .poll(async () => (await lastCall(client, '/video-log/log/track/'))?.body)
    .toMatchObject({
      data: {
        event: 'page_view',
        os_version: release(),
        properties: { url: expect.stringContaining('from=test') },
      },
    })
})

/** Calls once and tells how the call ended for the page, and how often it was told to sign out. */
const outcome = (options = {}) => `(async () => {
  let signOuts = 0
  session.goLogoutCallback = () => signOuts++
  const ends = await request.get(API.user_info, {}, {}, ${JSON.stringify(options)}).then(
    reply => (reply ? { code: reply.code } : 'without a reply'),
    error => ({ refused: error.response?.status ?? error.status ?? error.code }),
  )
  return { ends, signOuts }
})()`

/**
 * `made` is the fault set at the service, `ends` what the page gets and `signOuts` how often the
 * callback ran. A code of 401 in the body and an HTTP status of 401 differ: the first is refused
 * with the HTTP status 200 and signs out twice, the second is refused with 401 and doesn't sign
 * out. The timeout of 500 ms ends long before the 5000 ms delay, and without a response the
 * error's own code is reported.
 */
const outcomes = [
  { made: { code: 50023 }, ends: { code: 50023 }, signOuts: 0 },
  { made: { code: 50000 }, ends: 'without a reply', signOuts: 1 },
  { made: { code: 401 }, ends: { refused: 200 }, signOuts: 2 },
  { made: { status: 201 }, ends: { refused: 201 }, signOuts: 0 },
  { made: { status: 401 }, ends: { refused: 401 }, signOuts: 0 },
  { made: { status: 500 }, ends: { refused: 500 }, signOuts: 0 },
  { made: { delayMs: 5000 }, options: { timeout: 500 }, ends: { refused: 'ECONNABORTED' }, signOuts: 0 },
]
it.for(outcomes)(
  'a call that meets $made ends $ends, signing out $signOuts times',
  async (row, { idle: client, school }) => {
    await school.fail(userInfo, { ...row.made })
    expect(await client.page.evaluate(outcome(row.options))).toEqual({
      ends: row.ends,
      signOuts: row.signOuts,
    })
  },
)

it.for(['redirect', 'web_redirect'])('a reply with op "%s" signs out', async (op, { idle: client }) => {
  // The browser answers this call itself, so the headers for a call across origins must be given
  // here. With credentials a wildcard origin is not accepted, so the page's exact origin is named.
  const headers = {
    'Access-Control-Allow-Origin': await client.page.evaluate<string>('location.origin'),
    'Access-Control-Allow-Credentials': 'true',
  }
  await client.page.route(`**${userInfo}`, route => route.fulfill({ json: { op }, headers }), { times: 1 })
  expect(await client.page.evaluate(outcome())).toEqual({ ends: 'without a reply', signOuts: 1 })
})

it('a cancelled call is refused', async ({ idle: client, school }) => {
  // The reply is held back for 5 seconds so that the abort after 50 ms meets a call that is still
  // under way.
  await school.fail(userInfo, { delayMs: 5000 })
  const refusal = client.page.evaluate(`(() => {
    const button = new AbortController()
    setTimeout(() => button.abort(), 50)
    return request.get(API.user_info, {}, {}, { signal: button.signal }).catch(error => error.code)
  })()`)
  expect(await refusal).toBe('ERR_CANCELED')
})
