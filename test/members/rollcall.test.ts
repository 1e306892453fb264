/*
 * Runs random roll calls started from the lesson page, by pushed socket messages and on a route of
 * their own. The service's log is the witness: `frames` picks one op in one direction out of it,
 * and the tests compare that with the names, cards and panels on the page. A roll call is woken,
 * pauses on a pick, goes on or is closed, and the client acknowledges these steps to the service.
 * The counts of acknowledgements show whether a step was repeated or wrongly taken.
 */
import type { Page } from 'playwright-core'
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { enterLesson } from '../support/lesson'
import { callOne } from '../support/rollcall'
import type { School } from '../support/school'

const rosterPath = '/api/v3/lesson/query-student-list'

/** The socket messages of one op that reached the service ("in") or left it ("out"). */
async function frames(school: School, kind: 'in' | 'out', op: string) {
  // Log entries without a message are dropped here, so the filter below can read `op` from each
  // one left.
  const messages = (await school.log()).flatMap(entry =>
    entry.kind === kind && 'message' in entry ? [entry.message as Record<string, unknown>] : [],
  )
  return messages.filter(message => message['op'] === op)
}

async function choose(page: Page, name: string): Promise<void> {
  // The options are hidden until the pointer is over their picker, so they have to be found while
  // hidden in order to find that picker.
  const option = page.getByRole('menuitemradio', { name, includeHidden: true })
  await page.locator('.picker', { has: option }).hover()
  await option.click()
}

/** The same with a finger. The mouse lies elsewhere. */
async function tapChoice(page: Page, name: string): Promise<void> {
  // Touches go through the DevTools protocol, which leaves the mouse where it is. A hover would
  // open the picker by itself and hide a failure of the tap.
  const touch = await page.context().newCDPSession(page)
  const option = page.getByRole('menuitemradio', { name, includeHidden: true })
  const picker = page.locator('.picker', { has: option })
  // The first tap opens the picker, the second takes the option. The option is waited for because
  // it has no bounding box before it is shown.
  for (const target of [picker.locator('.current'), option]) {
    await target.waitFor()
    const { x, y, width, height } = (await target.boundingBox())!
    // The middle of the target: a box at x 100 that is 40 wide is touched at 120.
    const touchPoints = [{ x: x + width / 2, y: y + height / 2 }]
    await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
    await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
}

it('shows the pick of the service in every form', async ({
  inLesson: { page, button, lessonId },
  school,
}) => {
  async function expectPick(): Promise<void> {
    await callOne(page)
    // The latest pick in the log is the one just made, since this runs after each call in turn.
    const { name } = (await frames(school, 'out', 'callpause')).at(-1)!
    expect(await page.locator('.result .member-name').innerText()).toBe(name)
  }
  await page.locator('.checkin .all').click()
  await button('随机点名', page.locator('.lesson-members')).click()
  await page.locator('.lesson-members').waitFor({ state: 'detached' })
  // A start before the check-in list has arrived would replace this message.
  await expect.poll(() => frames(school, 'in', 'callwokeup')).toHaveLength(1)
  await expectPick()

  const modes = page.locator('.picker').last()
  // Escape must hide the menu even though the mouse still lies over it. The button then opens it
  // again for the keys.
  await modes.hover()
  await page.keyboard.press('Escape')
  await modes.getByRole('menu').waitFor({ state: 'hidden' })
  await modes.getByRole('button').click()
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key)
  const cards = page.locator('.member-item')
  await expect.poll(() => cards.count()).toBe(54)
  const place = () => cards.first().evaluate(card => card.style.transform)
  // The argument is read once and the poll compares later readings with it, so this passes as soon
  // as the first card has moved.
  await expect.poll(place).not.toBe(await place())
  await expectPick()

  await school.control('class', { students: 140, lessonId, behaviours: [] })
  await tapChoice(page, '全班学生')
  // For a class of 140 this form shows 130 cards, and the flip cards below stop at 30.
  await expect.poll(() => cards.count()).toBe(130)
  await choose(page, '翻转卡牌')
  await expect.poll(() => page.locator('.flip-card').count()).toBe(30)
  await expectPick()

  await button('最小化', page.locator('.rollcall')).click()
  await expectPick()
  await expect.poll(() => page.locator('.picked-list li').count()).toBe(4)
  // Four picks were made, one in each form, yet the roll call was woken once: changing form, range
  // or size must not start it anew.
  expect(await frames(school, 'in', 'callwokeup')).toHaveLength(1)
  expect(await frames(school, 'in', 'callpaused')).toHaveLength(4)
})

it('leaves the phones however it is closed, also after a crash', async ({ rig, inLesson, school }) => {
  const phone = await rig.phone('王梓涵', { join: inLesson.inviteCode })
  const onPhone = phone.locator('.rollcall')
  const { page, button } = inLesson
  async function call(): Promise<void> {
    await useTile(inLesson, '课堂互动', '随机点名')
    await onPhone.waitFor()
  }
  await call()
  await button('关闭', page.locator('.rollcall')).click()
  await onPhone.waitFor({ state: 'detached' })

  // A page takes its place.
  await call()
  await inLesson.open('/contributions')
  await onPhone.waitFor({ state: 'detached' })

  await inLesson.open('/teacher')
  await call()
  // A killed client can't announce the end itself. The phone has to be released once the client is
  // back in the lesson.
  await inLesson.kill()
  await inLesson.start()
  await enterLesson(inLesson)
  await onPhone.waitFor({ state: 'detached' })

  // The service sends the end back. On a slow line the next roll call is open by then.
  await call()
  const end = (await frames(school, 'in', 'closemask')).at(-1)!
  const answers = async () => (await frames(school, 'in', 'closedmask')).length
  const before = await answers()
  // Replays the client's own last end while a new roll call is open. One more answer proves that
  // the message was handled before the next check.
  await school.push(inLesson.lessonId, end)
  await expect.poll(answers).toBe(before + 1)
  // The click succeeds only if the late end left the new roll call open. The page is read from
  // inLesson again, because the one taken at the top belonged to the killed client.
  await button('关闭', inLesson.page.locator('.rollcall')).click()
})

it('follows the remote and the phone, and shows names as plain text', async ({ inLesson, school }) => {
  const { page, button, lessonId, open, route } = inLesson
  await school.push(lessonId, { op: 'callstart' })
  await school.push(lessonId, { op: 'callwakeup' })
  await button('暂停').waitFor()
  await expect.poll(() => frames(school, 'in', 'callstarted')).toHaveLength(1)
  // The client was woken from outside, so it must not send a wake-up of its own.
  expect(await frames(school, 'in', 'callwokeup')).toEqual([])

  const name = '<img src=x onerror=alert(1)>'
  await school.push(lessonId, { op: 'callpause', uid: 1, name: 'Overtaken', dt: 1 })
  // This pick overtakes the one before it. The acknowledgements must hold a single entry, for uid
  // 2 and dt 2.
  await school.push(lessonId, { op: 'callpause', uid: 2, name, dt: 2 })
  // Found by its text only if the markup wasn't turned into an element.
  await page.locator('.result').getByText(name).waitFor()
  await expect.poll(() => frames(school, 'in', 'callpaused')).toMatchObject([{ uid: 2, dt: 2 }])

  await page.keyboard.press('Enter')
  await button('暂停').waitFor()
  await school.push(lessonId, { op: 'callpause', uid: 2, name, dt: 3 })
  await button('继续点名').waitFor()
  // From the button that goes on, one step left and Enter shrink the roll call to the small panel,
  // where Enter alone goes on again.
  for (const key of ['ArrowLeft', 'Enter']) await page.keyboard.press(key)
  await page.locator('.small-panel').waitFor()
  await page.keyboard.press('Enter')
  await button('暂停').waitFor()

  // Over a page, which gets the keys back afterwards.
  await open('/contributions')
  await page.getByText('信箱空空').waitFor()
  await school.push(lessonId, { op: 'callwakeup' })
  await page.locator('.small-panel').waitFor()
  const focused = page.locator('.rollcall .J_order.active')
  // The key is pressed anew at each poll, as the roll call may not be listening yet when the panel
  // appears.
  await expect.poll(() => page.keyboard.press('ArrowRight').then(() => focused.count())).toBe(1)
  await button('关闭', page.locator('.rollcall')).click()
  // With the roll call closed, Enter belongs to the page below again and leads back to the lesson.
  await page.keyboard.press('Enter')
  await expect.poll(route).toContain('/teacher')
})

it('falls back to those who checked in when the class cannot be read, and loads all of it later', async ({
  inLesson: { page, lessonId, inviteCode },
  school,
}) => {
  await school.push(lessonId, { op: 'callwakeup' })
  await choose(page, '翻转卡牌')
  // Checks in while the cards are already open, so the new card shows that this range follows the
  // check-ins.
  await school.checkIn('Priya Nair', inviteCode)
  await page.locator('.flip-card').getByText('Priya Nair').waitFor()
  const checkedIn = await page.locator('.flip-card').count()

  await school.fail(rosterPath, { status: 503 })
  await choose(page, '全班学生')
  await page.getByText('请求超时，请稍后重试').waitFor()
  await page.getByText('点名范围：已签到学生').waitFor()

  // The fault isn't lifted by hand. Choosing the range again has to read the class again instead
  // of keeping to the failure, and then shows the absent too.
  await choose(page, '全班学生')
  await expect.poll(() => page.locator('.flip-card').count()).toBeGreaterThan(checkedIn)
})

it('runs on the older route too', async ({ inLesson: { page, open }, school }) => {
  await open('/rollcall')
  await callOne(page)
  // Just one call was made, so the first pick in the log is the one on the page.
  const [pick] = await frames(school, 'out', 'callpause')
  expect(await page.locator('.result .member-name').innerText()).toBe(pick!['name'])
})
