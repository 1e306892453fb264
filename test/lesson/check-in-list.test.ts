/*
 * Checks the count and the names of a lesson's check-ins, which come from a paged list of the
 * service and from messages pushed during the lesson. The tests push messages, cut the connection
 * or make the list fail, and then compare the count shown or the number of requests.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { enterLesson, seededLesson } from '../support/lesson'

const path = '/api/v3/lesson/checkin-list'
/**
 * parseInt reads the leading digits and ignores any text behind them.
 */
const count = async (page: Page) => parseInt(await page.locator('.checkin output').innerText())

it('lists only valid check-ins of this lesson, and only who the service knows after a reconnect', async ({
  inLesson: { page, lessonId, inviteCode },
  school,
}) => {
  await school.checkIn('Priya Nair', inviteCode)
  await page.getByText('Priya Nair').waitFor()
  // Waits for the list from the service, so that the baseline isn't taken too early.
  await expect.poll(() => page.locator('.checkin figcaption').count()).toBeGreaterThan(2)
  const before = await count(page)
  // The two invalid messages go first: once Ghost is shown they have been handled too, and the
  // count may have risen by one only.
  await school.push(lessonId, { op: 'signin', lessonid: lessonId, name: 'No id' })
  await school.push(lessonId, { op: 'signin', lessonid: 1, uid: 1, name: 'Elsewhere' })
  await school.push(lessonId, { op: 'signin', lessonid: lessonId, uid: 2, name: 'Ghost' })
  await page.getByText('Ghost').waitFor()
  expect(await count(page)).toBe(before + 1)

  await school.control('cut', { lessonId })
  await page.getByText('Ghost').waitFor({ state: 'detached' })
  expect(await count(page)).toBe(before)
})

const failures = [
  { status: 403, retries: 0 },
  { status: 503, retries: 5 },
]
it.for(failures)(
  'retries $retries times after status $status',
  async ({ status, retries }, { rig, school }) => {
    const client = await rig.signedIn({ as: seededLesson.teacher })
    const requests = async () => (await client.requests(path)).length
    await school.fail(path, { status, times: 100 })
    // Installed before the lesson is entered, so that the timers of the retries run on the page's
    // clock.
    await client.page.clock.install()
    await enterLesson(client)
    // Once when the lesson is read, once for the hello.
    await expect.poll(requests).toBe(2)
    const requestsAMinuteLater = async () => {
      await client.page.clock.fastForward(60_000)
      // This sleep runs in Node on real time and lets the requests just triggered arrive.
      await sleep(200)
      return requests()
    }
    await expect.poll(requestsAMinuteLater).toBe(2 + retries)
    // Two more minutes must add nothing: with 503 the total stays at 2 + 5 = 7, with 403 at 2.
    await requestsAMinuteLater()
    expect(await requestsAMinuteLater()).toBe(2 + retries)
  },
)

it('stops paging when the service repeats a full page', async ({ rig }) => {
  const client = await rig.signedIn({ as: seededLesson.teacher })
  const items = Array.from({ length: 200 }, (_, index) => ({ identityId: index + 1, name: `S${index}` }))
  let lastPage = 0
  await client.page.route(`**${path}?*`, route => {
    lastPage = Math.max(lastPage, Number(new URL(route.request().url()).searchParams.get('current_page')))
    return route.fulfill({ json: { code: 0, data: { items } } })
  })
  await enterLesson(client)
  // Both pages carry the same 200 ids, so counting them twice would give 400.
  await expect.poll(() => count(client.page)).toBe(200)
  expect(lastPage).toBe(2)
})
