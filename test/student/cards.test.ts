/*
 * Plays lessons through a student's page and checks what its cards show and do when something
 * arrives from the teacher or the service. The teacher's side is either a second page that is
 * clicked through or, with `presentAsTeacher`, bare calls: `phone` posts requests, `line` sends
 * socket messages and `show` turns slides. `openCard` then brings the wanted card up before its
 * contents are read. State builds up within a test, so later steps rely on cards, marks and posts
 * that earlier ones left behind.
 */
import { deployment } from '@/shared/deployment'
import { CardType, type BoardCard } from '@/shared/records/student'
import QRCode from 'qrcode'
import { useTile } from '../support/actions-bar'
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { drawLine, inkAt } from '../support/ink'
import { attendLesson } from '../support/lesson'
import { dispatchInPage, stateInPage } from '../support/page-store'
import { sendProblem } from '../support/problems'
import { cardsOf, chooseFromMore, openCard, presentAsTeacher } from '../support/student'

/**
 * Takes the newest card of the type, as a lesson can hold several. While there is none the result
 * is undefined, so a poll over it goes on until the card arrives.
 */
const cardOf = async (student: ClientUnderTest, type: CardType) =>
  (await cardsOf(student)).findLast(card => card.type === type)

it('shows "Unclear" to the teacher and after a restart, and the answer key beside the own answer', async ({
  inShow: teacher,
  rig,
  school,
}) => {
  const student = await rig.asStudent()
  // Reads the attribute afresh at each call, so it can be polled. The result is the string 'true'
  // or 'false', not a boolean.
  const isPressed = (name: string) => student.button(name).getAttribute('aria-pressed')
  await openCard(student, CardType.SLIDE)
  // A double click would count as one.
  for (let press = 0; press < 2; press++) await student.button('收藏').click()
  await student.button('不懂').click()
  await expect.poll(() => isPressed('不懂')).toBe('true')
  // Two presses on 收藏 set the mark and take it back (`type` 1, `action` 0, then 1), and one press
  // on 不懂 sets the other (`type` 0). `toMatchObject` also compares the length of an array, so a
  // fourth request would fail here.
  const tags = (await student.requests('/api/v3/lesson/tag')).map(({ body }) => body)
  expect(tags).toMatchObject([
    { type: 1, action: 0 },
    { type: 1, action: 1 },
    { type: 0, action: 0 },
  ])
  await teacher.open('/thumbnail')
  await teacher.page.locator('.thumbnail li').first().getByText('x1').waitFor()
  await teacher.page.goBack()

  const problemId = await sendProblem(teacher, slideNumbers.singleChoice)
  const { phone } = await school.checkIn('王梓涵', teacher.inviteCode)
  // The same person answers from a second check-in, so the open page has to get the answer from
  // the service. C differs from the key B, which keeps the two regions below from being confused
  // unnoticed.
  await phone.post('/api/v3/lesson/problem/answer', { problemId, result: ['C'] })
  await school.push(teacher.lessonId, { op: 'showproblemremark', prob: problemId })
  await teacher.button('发送全班').click()
  await openCard(student, CardType.ANALYSIS)
  await student.page.getByRole('region', { name: '正确答案' }).getByText('B').waitFor()
  await student.page.getByRole('region', { name: '我的答案' }).getByText('C').waitFor()
  await student.page.getByRole('tab', { name: '答案解析' }).click()
  await student.page.getByText('所以速度最大').waitFor()

  await student.restart()
  // Has to be set before the student enters again. The marks must turn up although a reading of
  // them is answered with 503.
  await school.fail('/api/v3/lesson/tag/lesson', { status: 503 })
  await attendLesson(student)
  // The first slide card is the one marked above. After the restart another card may be open, and
  // the buttons speak for the open card, so its index is set by hand.
  const first = (await cardsOf(student)).find(({ type }) => type === CardType.SLIDE)!
  await dispatchInPage(student, 'student/setSlideIndex', first.index)
  // Both marks are read in one attempt. 'false' for 收藏 shows that the second press was kept too,
  // not just the first.
  await expect.poll(async () => [await isPressed('不懂'), await isPressed('收藏')]).toEqual(['true', 'false'])
})

it("follows the teacher's blackboard, and has a post shared and withdrawn", async ({
  inLesson: teacher,
  rig,
  school,
}) => {
  const student = await rig.asStudent()
  const { page, button } = student
  await expect.poll(() => school.connected(teacher.lessonId, 'addin')).toHaveLength(1)

  await chooseFromMore(student, '投稿')
  // The text is markup on purpose. It is found again on the shared sheet as plain text, which
  // would fail if the page had put it in as HTML.
  await page.getByRole('textbox', { name: '投稿' }).fill('<img src=x onerror=alert(1)> 单摆')
  // A QR code is a quick way to get a real PNG, which the browser can decode. The file name holds
  // a space, a `#` and Chinese characters, which break an address if they aren't escaped: a bare
  // `#` would cut it off there.
  const buffer = await QRCode.toBuffer('a picture')
  await page
    .locator('.send-tougao input')
    .setInputFiles({ name: '草稿 #1.png', mimeType: 'image/png', buffer })
  await page.locator('.send-tougao img').waitFor()
  await button('确认发送').click()
  // The counter at zero tells that the form has been emptied after sending, so the teacher doesn't
  // look for the post too early.
  await page.getByText('(0/1000)').waitFor()

  await useTile(teacher, '课堂互动', '投稿')
  await teacher.page.locator('.post-card').click()
  await teacher.button('发送全班').click()
  await teacher.page.locator('.sendconfirm__btn').first().click()
  await openCard(student, CardType.POST)
  const sheet = page.locator('.shared-sheet')
  await sheet.getByText('<img src=x onerror=alert(1)> 单摆').waitFor()
  const picture = sheet.locator('.zoom-picture')
  // `naturalWidth` stays 0 until a picture has loaded, and also if it can't be loaded, so the
  // element alone would prove nothing.
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0)

  await page.getByRole('tab', { name: '我的投稿' }).click()
  await button('撤回').click()
  // The dialog's button has the same name as the one that opened it, so the search is limited to
  // the dialog.
  await button('撤回', page.getByRole('alertdialog')).click()
  await page.getByText('暂无投稿').waitFor()

  await teacher.open('/board')
  await teacher.page.getByText('1/1', { exact: true }).waitFor()
  await openCard(student, CardType.BOARD)
  // Samples three points, with '' for one without ink. The stroke along y = 200 covers the first
  // two, and the later one along y = 300 covers the third.
  const ink = () => inkAt(page.locator('.lesson-board canvas'), [150, 200], [330, 200], [450, 300])
  await drawLine(teacher.page, [100, 200], [500, 200])
  await expect.poll(ink).toEqual(['#000000', '#000000', ''])
  await teacher.button('板擦').click()
  // Crosses the first stroke at x = 300. The eraser is wide enough to clear the point at x = 330,
  // while the one at x = 150 keeps its ink.
  await drawLine(teacher.page, [300, 120], [300, 220])
  // Without going back to the pen the next stroke would erase instead of draw.
  await teacher.button('画笔').click()
  await drawLine(teacher.page, [100, 300], [500, 300])
  const written = ['#000000', '', '#000000']
  await expect.poll(ink).toEqual(written)
  await button('不懂').click()
  await expect.poll(() => cardOf(student, CardType.BOARD)).toMatchObject({ doubt: true })

  await openCard(student, CardType.POST)
  await sheet.getByText('投稿已被撤回').waitFor()
  // Leaving the board for the post and coming back must bring the same ink, including the erased
  // gap.
  await openCard(student, CardType.BOARD)
  await expect.poll(ink).toEqual(written)

  const { boardid } = (await cardOf(student, CardType.BOARD)) as BoardCard
  await school.push(teacher.lessonId, { op: 'boardclear', board: { boardid, dt: Date.now() } })
  await expect.poll(ink).toEqual(['', '', ''])
})

it('plays a shared video, whose keys change no card', async ({ rig, school }) => {
  const { line, phone, show } = await presentAsTeacher(school, [{ cover: deployment.slidePlaceholder }])
  const student = await rig.asStudent()
  const { page, button } = student
  show(1)
  await openCard(student, CardType.SLIDE)
  await phone.get('/api/OVVideoInfo?id=1001') // generates it
  const video = { url: `${deployment.objectStorage.public}media/oscillator.mp4` }
  const post = await phone.post<{ tougaoId: number }>('/api/v3/lesson/tougao/add', { content: '单摆', video })
  line.send({ op: 'sendpost', postid: post.data.tougaoId })
  await openCard(student, CardType.POST)
  // Remembered before playing, to compare with after each key. The slide card lies behind the
  // post, so there is a card to which a key could wrongly lead.
  const card = await stateInPage(student, 'student.slideIndex')
  const player = page.locator('.shared-sheet video')
  await button('播放', page.locator('.shared-sheet')).click()
  await expect.poll(() => player.evaluate((element: HTMLVideoElement) => element.paused)).toBe(false)
  for (const key of ['ArrowRight', 'ArrowLeft']) {
    await page.keyboard.press(key)
    expect(await stateInPage(student, 'student.slideIndex')).toBe(card)
  }
})

it('opens a picture that comes before the first slide, then that slide, and shows pages of every shape whole', async ({
  rig,
  school,
}) => {
  // 1200 x 900, in a deck of 960 x 540.
  const cover = `https://${deployment.editionHosts[0]}/sketches/3.svg`
  const { phone, show } = await presentAsTeacher(school, [{ cover }])
  const student = await rig.asStudent()
  // The query makes the address differ from the slide's cover though the picture is the same. It
  // is shared before a slide is shown, so the student's first page of this kind comes from the
  // screenshot.
  await phone.post('/api/v3/lesson/share/screenshot', { url: `${cover}?screenshot` })
  await expect.poll(student.route).toContain('/student/ppt/')
  const route = await student.route()
  show(1)
  await expect.poll(student.route).not.toBe(route)
  const picture = student.page.locator('.lesson-ppt img')
  const shown = () =>
    picture.evaluate((img: HTMLImageElement) => [
      img.naturalWidth / img.naturalHeight,
      img.clientWidth / img.clientHeight,
    ])
  // Compares the picture's own shape with that of its box. 1200 x 900 gives 1.33; stretched to 960
  // x 540, or 1.78, the difference would be 0.25, far above 0.01. Before the picture has loaded
  // its ratio is 0 / 0, and NaN is never less than 0.01, so the poll goes on.
  await expect.poll(async () => Math.abs(1 - (await shown())[0]! / (await shown())[1]!)).toBeLessThan(0.01)
})

it('opens a red packet, joins a team in the web page, and uses the bar', async ({ rig, school }) => {
  const problem = { problemType: 1 as const, body: '1 + 1', options: [{ key: 'A', value: '2' }] }
  const { lessonId, line, sendProblem, slideIds } = await presentAsTeacher(school, [
    { cover: '' },
    { cover: '', problem },
    { cover: '', problem },
  ])
  const student = await rig.asStudent()
  const { page, button } = student

  await school.control('red-packet', { lessonId, count: 40, amount: 150 })
  await openCard(student, CardType.RED_PACKET)
  // The amount of 150 is in hundredths, hence 1.50, and 40 packets of 1.50 make 60.00.
  await page.locator('.amount', { hasText: '1.50' }).waitFor()
  await page.getByText('40个红包 共60.00元').waitFor()
  await page.locator('.student-hongbao li', { hasText: '王梓涵' }).getByText('￥ 1.50').waitFor()

  await school.control('group', { lessonId, cat: 'free' })
  await openCard(student, CardType.GROUP)
  const frame = page.frameLocator('#wb')
  await frame.getByRole('button', { name: '新建小组' }).click()
  // Creating the team in the frame must reach the card outside it, which becomes complete and gets
  // the team's address. Opening another card and returning then has to show that team, not the
  // form again.
  await expect
    .poll(() => cardOf(student, CardType.GROUP))
    .toMatchObject({ isComplete: true, href: expect.stringMatching(/^\/team\/studentteam\/\d+$/) })
  await openCard(student, CardType.RED_PACKET)
  await page.locator('.student-hongbao').waitFor()
  await openCard(student, CardType.GROUP)
  await frame.getByText('王梓涵').waitFor()

  await button('更多').hover()
  await expect.poll(() => page.locator('.bar-menu button').allInnerTexts()).toEqual(['弹幕', '投稿'])
  // Takes the pointer off the button, as hovering is what opened the menu.
  await page.mouse.move(300, 300)
  line.send({ op: 'turnondanmu', lessonid: lessonId })
  await page.locator('.lesson-danmus').waitFor()
  await button('弹幕').click()
  await page.locator('.lesson-danmus').waitFor({ state: 'detached' })
  await button('弹幕').click()

  // It would cover the button that sends the answer, which an observer does not have.
  const observer = await rig.asStudent({ as: '赵敏' })
  await observer.page.locator('.lesson-danmus').waitFor()
  await sendProblem(2)
  for (const client of [student, observer]) await openCard(client, CardType.PROBLEM)
  await page.locator('.lesson-danmus').waitFor({ state: 'detached' })
  // Danmu go away when the question opens, but the student may bring them back by hand. That
  // choice holds for this question: the next one takes them away again, and they return by
  // themselves once the answer is sent.
  await button('弹幕').click()
  await page.locator('.lesson-danmus').waitFor()
  await sendProblem(3)
  // There are two question cards now, so the type alone wouldn't tell them apart. `slideIds`
  // counts from 0, so index 2 is slide 3.
  await openCard(student, card => 'problemID' in card && card.problemID === slideIds[2])
  await page.locator('.lesson-danmus').waitFor({ state: 'detached' })
  await button('A 2').click()
  await button('提交答案').click()
  await page.locator('.lesson-danmus').waitFor()
  expect(await observer.page.locator('.lesson-danmus').count()).toBe(1)

  await student.send('open-webview', { lessonId })
  const web = await student.window('studentv2')
  await web.frameLocator('iframe').getByText(`/lesson/fullscreen/${lessonId}`).first().waitFor()
})
