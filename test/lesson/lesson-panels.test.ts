/*
 * Drives the lesson window as a teacher would and checks the QR code, the copied invitation and
 * the row of people who have come in. The QR checks go through scan, which decodes a screenshot,
 * so they depend on what is visible and not on what the DOM holds. Events come from the school
 * helper, which checks people in or pushes messages to the lesson, and the page is polled until it
 * follows. The last test makes a lesson of its own and moves the page's clock by hand.
 */
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import decodeQR from 'qr/decode.js'
import { expect, it } from '../support/fixtures'
import { enterLesson, seededLesson } from '../support/lesson'

const { inviteCode, teacher } = seededLesson

/** The invite code that a phone would scan from the window. Undefined if no QR code shows. */
async function scan(page: Page): Promise<string | undefined> {
  const picture = PNG.sync.read(await page.screenshot())
  try {
    // A link ending in ?join=WL7A2 splits in two and gives WL7A2. A code without ?join= has no
    // second part and gives undefined too.
    return decodeQR(picture).split('?join=')[1]
  } catch {
    // The decoder throws when it finds no code. Swallowing that lets callers poll for the code to
    // vanish.
    return undefined
  }
}

it('shows a QR code that leads into the lesson, small and big, after a first try that failed', async ({
  rig,
  school,
}) => {
  const client = await rig.signedIn({ as: teacher })
  const { page, button } = client
  // Must be in place before the lesson opens, or the first request for the picture would succeed.
  await school.fail('/qr/lesson/*', { status: 500 })
  await enterLesson(client)
  await expect.poll(() => scan(page)).toBe(inviteCode)
  const height = async () => (await page.locator('.qr-code').boundingBox())!.height
  const small = await height()
  await button('放大').click()
  await expect.poll(height).toBeGreaterThan(small * 1.3)
  await expect.poll(() => scan(page)).toBe(inviteCode)

  const toggle = button('课堂二维码')
  await toggle.click()
  await expect.poll(() => scan(page)).toBeUndefined()
  await toggle.click()
  // Exact equality: the code comes back at its small height, not at the enlarged one it had when
  // it was hidden.
  await expect.poll(height).toBe(small)
})

it('copies an invitation for people elsewhere', async ({ inLesson: { page, button } }) => {
  await button('复制课程邀请信息').click()
  await page.getByText('课程邀请信息复制成功').waitFor()
  await page.context().grantPermissions(['clipboard-read'])
  expect(await page.evaluate('navigator.clipboard.readText()')).toBe(
    '陈志远老师邀请你来上课啦~ \n课程：大学物理 \n班级：物理实验班 \n\n' +
      '点击链接直接进入课堂\nhttps://s.lumora.example/WL7A2 \n\n' +
      '或在Lumora中输入课堂暗号加入课堂\n课堂暗号：WL7A2',
  )
})

it('shows who has come in: the last six with their names, whatever they are, and how many', async ({
  inLesson: { page, lessonId },
  school,
}) => {
  await page.getByText('宋知夏').waitFor()
  // Takes the number before the slash, so "2/80" gives 2, and the four arrivals below must make it
  // "6/".
  const [before = 0] = (await page.locator('.checkin output').innerText()).split('/').map(Number)
  for (const name of ['Priya Nair', 'Liam Murphy', 'Yuki Tanaka']) await school.checkIn(name, inviteCode)
  // Markup in a name has to show up as plain text; rendered as HTML, it would not be found by
  // getByText.
  const name = '<b>x</b>'
  await school.push(lessonId, { op: 'signin', uid: 1, name, avatar: 'https://nowhere.lumora.example/x.png' })
  await page.getByText(name).waitFor()
  const names = () => page.locator('.checkin figcaption').allInnerTexts()
  const latest = ['梁景行', '宋知夏', 'Priya Nair', 'Liam Murphy', 'Yuki Tanaka', name]
  await expect.poll(names).toEqual(['陈志远', ...latest])
  await page.getByText(`${before + 4}/`).waitFor()
})

it('fills the screen with the QR code when a phone asks for it, and leaves it in a corner for latecomers', async ({
  inLesson: { page, button, lessonId },
  school,
}) => {
  const student = await (await school.checkIn('Priya Nair', inviteCode)).connect('student')
  await student.next('hello')
  // With the roll call already open, the scan below also proves that the code is not hidden behind
  // it.
  await school.push(lessonId, { op: 'callwakeup' })
  await page.locator('.rollcall').waitFor()
  await school.push(lessonId, { op: 'tryzoomqrcode', qrcode: 99 })
  expect(await student.next('qrcodezoomed')).toMatchObject({ qrcode: 99 })
  await expect.poll(() => scan(page)).toBe(inviteCode)
  await page.getByRole('complementary').getByRole('button', { name: '缩小' }).click()

  const corner = page.getByRole('region', { name: '邀请' })
  const place = async () => (await corner.boundingBox())!
  const home = await place()
  // Dragging by a button must not click it.
  await corner.getByRole('button', { name: '全屏' }).hover()
  // The pointer still rests on the full-screen button from the hover, so the drag starts there.
  await page.mouse.down()
  await page.mouse.move(500, 400)
  await page.mouse.up()
  expect((await place()).x).toBeLessThan(home.x - 200)

  await corner.getByRole('button', { name: '全屏' }).click()
  expect(await corner.count()).toBe(0)
  await page.keyboard.press('Escape')
  await button('放大').waitFor()

  await school.push(lessonId, { op: 'postquizresult', quizid: 1 })
  await expect.poll(() => scan(page)).toBeUndefined()
  await school.push(lessonId, { op: 'tryzoomqrcode', qrcode: 99 })
  await expect.poll(() => scan(page)).toBe(inviteCode)
  // A result opened after the code covers it again, so whichever was asked for last is in front.
  await school.push(lessonId, { op: 'postquizresult', quizid: 2 })
  await expect.poll(() => scan(page)).toBeUndefined()
})

it('changes the QR code every eight seconds where it must not be passed on', async ({ inLesson: client }) => {
  const { page } = client
  const { classroomId } = await page.evaluate<{ classroomId: number }>(
    'request.get(API.teacher.get_lesson).then(reply => reply.data)',
  )
  const wanted = JSON.stringify({ classroomId, title: '随堂测验', qrCodeState: true })
  const id = await page.evaluate<string>(
    `request.post(API.index.add_lesson, ${wanted}).then(reply => reply.data.lessonId)`,
  )
  await client.open('/index')
  await client.button('开启授课').waitFor()
  // Opened later, it would have no clock.
  await client.window('#/laser')
  await page.clock.install()
  await client.open(`/teacher?id=${id}`)
  const seen = new Set<string>()
  const countCodes = async () => {
    const code = await scan(page)
    // Codes stay in the set, so the count reaches 2 only when a code appears that was not seen
    // before. An unreadable screenshot counts as 0 and the poll goes on.
    return code ? seen.add(code).size : 0
  }
  for (const count of [1, 2, 3]) {
    await expect.poll(countCodes).toBe(count)
    await page.clock.runFor(8000)
  }
})
