/*
 * Checks on a teacher's real browser page how the answers to a short-answer problem are shown: the
 * wall of cards, a single answer, and the moves that a phone pushes. The tests start from
 * `answered`, which leaves a running show, an unlocked problem and a known number of answers, so
 * that they can count cards exactly. After that they act through the page, its store, students'
 * phones and messages pushed to the lesson. None of these reaches the page at once, so the tests
 * mostly poll for an outcome instead of reading it straight away.
 */
import { danmuwndStates } from '@/shared/constants'
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { dispatchInPage } from '../support/page-store'
import type { Rig } from '../support/rig'

/** A show on the short-answer slide, whose problem the class has answered. */
async function answered(rig: Rig, students: number, { inTeams = false } = {}) {
  const client = await rig.inShow()
  const problemId = await client.addin.goTo(slideNumbers.shortAnswer)
  const { lessonId, inviteCode } = client
  // The class is told to answer before the problem is unlocked below, so that its answers follow
  // from the unlocking.
  await rig.school.control('class', { lessonId, students, behaviours: ['answering'], answerWithin: 300 })

  const teacher = await rig.school.checkIn('陈志远', inviteCode)
  const groups = `/group/get_classroom_group_list/?classroom_id=${teacher.classroomId}`
  // Outside teams no group list is fetched. In teams the first group gets the problem, and an
  // empty list throws here instead of unlocking it for everybody.
  const groupId = inTeams ? (await teacher.phone.get<{ id: number }[]>(groups)).data[0]!.id : undefined
  await teacher.phone.post('/api/v3/lesson/problem/unlock', { problemId, limit: -1, groupId })
  // Tests rely on exact counts, so nothing goes on until as many answer requests have been made as
  // there are students.
  await expect.poll(() => client.requests('/api/v3/lesson/problem/answer')).toHaveLength(students)
  return { client, teacher, problemId }
}

async function press({ page }: ClientUnderTest, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}

it('pages through 100 answers, and enlarges one and sends it to the class', async ({ rig, school }) => {
  const { client } = await answered(rig, 100)
  const { page, button, inviteCode } = client
  const student = await rig.phone('Priya Nair', { join: inviteCode })
  await button('作答情况').click()

  const cards = page.locator('.answer-card')
  await expect.poll(() => cards.count()).toBe(20)
  // The wall only grows once the next 20 cards are in, so each scroll has to wait for the previous
  // batch: 20, then 40, up to 100.
  for (const count of [40, 60, 80, 100]) {
    await page.locator('.wall').evaluate(wall => wall.scrollTo(0, wall.scrollHeight))
    await expect.poll(() => cards.count()).toBe(count)
  }
  // Nor is any cut off beside the danmu panel.
  await dispatchInPage(client, 'setDanmuWindowStatus', danmuwndStates.OPENED)
  // Without this wait the width could be measured before the panel takes up any room, and the
  // check would prove nothing.
  await page.locator('.lesson-danmus').waitFor()
  await expect.poll(() => page.locator('.wall').evaluate(wall => wall.scrollWidth - wall.clientWidth)).toBe(0)
  await dispatchInPage(client, 'setDanmuWindowStatus', danmuwndStates.CLOSED)

  // The answer needs both: the picture is enlarged and turned below, and the text is looked for on
  // the student's phone.
  const card = cards.filter({ has: page.locator('.has-picture p') }).first()
  const name = await card.locator('.name').innerText()
  // The failure has to be in place before the click, as it is what brings up the retry button.
  await school.fail('/api/v3/lesson/problem/subj-result', { status: 503 })
  await card.click()
  await button('重试').click()
  await page.locator('.answer-author', { hasText: name }).waitFor()
  const picture = page.locator('.box img')
  // An image that hasn't loaded has a natural width of 0, and its box would give a useless width
  // to compare with.
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0)
  const { width } = (await picture.boundingBox())!
  await button('放大').click()
  await button('旋转').click()
  // On its side, the picture is as high as it was wide, times the enlargement: one 400 px wide
  // becomes 600 px high. The precision of 0 allows for less than half a pixel.
  await expect.poll(async () => (await picture.boundingBox())!.height).toBeCloseTo(1.5 * width, 0)

  await button('显示文字').click()
  const text = await page.locator('.box').innerText()
  // Backwards from the first control to the last, which sends; then confirm.
  await press(client, 'ArrowUp', 'Enter')
  // The second Enter is meant for the dialog, so it must not be pressed before that is there.
  await page.getByText('是否要将此答案发送给全班？').waitFor()
  await press(client, 'Enter')
  await button('已发全班').waitFor()
  await student.locator('.shared-answer', { hasText: name }).getByText(text).waitFor()
})

it('shows names only if the setting says so, and later answers, until the slide turns', async ({ rig }) => {
  const { client, problemId } = await answered(rig, 3)
  const { page, button, lessonId, inviteCode, addin, route } = client
  // The promise's executor runs at once and replaces this empty function. Until `release` is
  // called, the page gets no settings, and names have to stay hidden meanwhile.
  let release = () => {}
  const held = new Promise<void>(resolve => (release = resolve))
  await page.route('**/api/v3/user/config*', route => held.then(() => route.continue()))
  const names = () => page.locator('.answer-card .name').allInnerTexts()

  await button('作答情况').click()
  await expect.poll(names).toEqual(['匿名', '匿名', '匿名'])
  release()
  await expect.poll(names).not.toContain('匿名')
  await rig.school.push(lessonId, { op: 'displayname', hide: true })
  await expect.poll(names).toEqual(['匿名', '匿名', '匿名'])

  const { phone } = await rig.school.checkIn('Priya Nair', inviteCode)
  const result = { content: '迟到的答案', pics: [] }
  // A call on a connection that has died gets no reply for over a minute.
  await page.route('**/api/v3/lesson/problem/subj-list?*', () => {}, { times: 1 })
  // The late answer is posted only while a list call hangs, so it can't be that call which brings
  // it.
  await page.waitForRequest('**/api/v3/lesson/problem/subj-list?*')
  await phone.post('/api/v3/lesson/problem/answer', { problemId, problemType: 5, dt: Date.now(), result })
  await page.locator('.answer-card').last().getByText('迟到的答案').click()
  await page.locator('.subjective-detail').waitFor()
  await addin.goTo(slideNumbers.vote)
  // The question mark excludes deeper routes, which would have a slash there.
  await expect.poll(route).toContain('#/teacher?')
})

it("follows the phone through a team's history and back to the teams' answers", async ({ rig }) => {
  // Most of the first team. Then come two students of the second one.
  const { client, teacher, problemId } = await answered(rig, 4, { inTeams: true })
  const { page, button, lessonId, inviteCode } = client
  async function answer(name: string, content: string): Promise<void> {
    const { phone } = await rig.school.checkIn(name, inviteCode)
    const result = { content, pics: [] }
    await phone.post('/api/v3/lesson/problem/answer', { problemId, problemType: 5, dt: Date.now(), result })
  }
  await answer('杨若曦', '能量守恒')
  await answer('赵一诺', '动量守恒')

  const { data } = await teacher.phone.get<{
    resultList: { resultInfo: { index: number }; teamInfo: { teamId?: number; teamName: string } }[]
  }>(`/api/v3/lesson/problem/subj-list?problem_id=${problemId}&last_index=-1&size=20`)
  // Students without a team may be in the list, so this looks for the first entry that has one.
  // The entry after it is needed too, which is why a second team has answered.
  const at = data.resultList.findIndex(({ teamInfo }) => teamInfo.teamId)
  const { resultInfo, teamInfo } = data.resultList[at]!
  const author = () => page.locator('.answer-author .name').innerText()

  // With a `teamid` the same message opens the team's history, where students are named. Without
  // it, the page shows the team's answer under the team's name.
  const show = { op: 'showsproblem', spid: resultInfo.index }
  await rig.school.push(lessonId, { ...show, teamid: teamInfo.teamId })
  const newest = await author()
  // The history starts at its newest answer, so there is nothing before it.
  expect(await button('上一个').isDisabled()).toBe(true)
  await button('下一个').click()
  await expect.poll(author).not.toBe(newest)

  await rig.school.push(lessonId, show)
  await expect.poll(author).toBe(teamInfo.teamName)
  await button('下一个').click()
  await expect.poll(author).toBe(data.resultList[at + 1]!.teamInfo.teamName)
  // The address still names this answer, but the page has moved on.
  await rig.school.push(lessonId, show)
  await expect.poll(author).toBe(teamInfo.teamName)

  await button('关闭', page.locator('.subjective-detail')).click()
  await expect.poll(client.route).toContain('#/teacher?')

  // The last student of the first team replaces its answer, the oldest on the wall.
  await button('作答情况').click()
  const cards = page.locator('.answer-card')
  // Six students have answered, four of one team and two of another, but a team has a single card.
  await expect.poll(() => cards.count()).toBe(2)
  await answer('陈思远', '迟到的答案')
  await page.getByText('迟到的答案').waitFor()
  // Counted only after the new text is there, as the count would be 2 before it arrived as well.
  expect(await cards.count()).toBe(2)

  // They are in no team.
  for (const name of ['Priya Nair', 'Liam Murphy']) await answer(name, `${name}的答案`)
  for (const name of ['Priya Nair', 'Liam Murphy']) await page.getByText(`${name}的答案`).waitFor()
  // Two teams and two students on their own make four cards.
  expect(await cards.count()).toBe(4)
})

it('goes home from the answers, though the home page has to load first', async ({ rig }) => {
  const { client } = await answered(rig, 1)
  const { page, button } = client
  // The reload drops what the page had loaded, so that leaving the answers has to fetch the home
  // page.
  await page.reload()
  await button('作答情况').click()
  await page.locator('.answer-card').waitFor()
  await dispatchInPage(client, 'setVisibleEndLesson', true)
  await button('暂不结束').click()
  await button('开启授课').waitFor()
})
