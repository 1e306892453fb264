/*
 * Works the panel of lesson members as a teacher does, while the simulated school supplies the
 * class, the phones and the check-ins. What the panel shows is compared with the requests the
 * client sent, with a student's phone, and with the badge that counts who is present. The tests
 * wait for the first data before reading a name or a number, since later expectations are worked
 * out from it.
 */
import { LessonType } from '@/shared/constants'
import { expect, it } from '../support/fixtures'

it('pages through a large class without doubles, and searches both tabs', async ({ inLesson, school }) => {
  const { page, lessonId } = inLesson
  const panel = page.locator('.lesson-members')
  const names = () => panel.locator('.name').allTextContents()
  await page.locator('.checkin .all').click()
  await panel.getByRole('tab', { name: /未签到/ }).click()
  await page.getByPlaceholder('搜索未签到学生').waitFor()
  await expect.poll(names).not.toEqual([])
  const absentee = (await names())[0]!
  await panel.getByRole('textbox').fill(absentee)
  await page.keyboard.press('Enter')
  // The field was filled from the list itself, so this holds for any class in which that name
  // occurs once.
  await expect.poll(names).toEqual([absentee])

  // All 100 are checked in, which empties the other tab. That the next tab shows all 100 also
  // proves that the search typed before doesn't carry over.
  await school.control('class', { students: 100, lessonId, behaviours: [] })
  await panel.getByRole('tab', { name: /已签到/ }).click()
  await panel.getByRole('tab', { name: '未签到(0)' }).waitFor()
  await expect.poll(names).toHaveLength(100)
  await expect
    .poll(async () => {
      // Each poll lands at another spot within 200 pixels of the end. Setting the same scrollTop
      // twice would fire no scroll event, and the list would ask for nothing more.
      await panel
        .locator('ul')
        .evaluate(list => (list.scrollTop = list.scrollHeight - list.clientHeight - Math.random() * 200))
      return JSON.stringify((await inLesson.requests('/api/v3/lesson/checkin-list')).at(-1))
    })
    .toMatch(/current_page\W+5/)
  // Still 100 after the request for page 5: a page that is read again must not add its names a
  // second time.
  expect(await names()).toHaveLength(100)

  // As a regular expression this would be a syntax error. It has to be taken as plain text that
  // matches nobody.
  await panel.getByRole('textbox').fill('c++(')
  await page.keyboard.press('Enter')
  await expect.poll(names).toEqual([])
  // Emptying the field is enough to bring everyone back; Enter isn't pressed.
  await panel.getByRole('textbox').fill('')
  await expect.poll(names).toHaveLength(100)
})

it('mutes a member of the meeting, and invites them to speak again', async ({ inLesson, school, rig }) => {
  const { page, button, inviteCode, dispatch, state } = inLesson
  const phone = await rig.phone('Priya Nair', { join: inviteCode })
  const student = await school.checkIn('Priya Nair', inviteCode)
  const teacher = await school.checkIn('陈志远', inviteCode)
  await teacher.phone.post('/api/v3/lesson/meeting/interactive', { provider: 2 })
  await teacher.phone.post('/api/v3/lesson/meeting/forbidden-speech/ops', { fs_state: 1 })
  await student.phone.post('/api/v3/lesson/meeting/join', { audio: true })
  await page.locator('.checkin .all').click()
  const { lesson } = (await state()) as Record<string, object>
  // Spreads the current lesson so that only its type changes in the client's state.
  await dispatch('setLesson', { ...lesson, type: LessonType.INTERACTIVE })
  // The ban was set from another teacher's phone, so it has to arrive here before the buttons are
  // used.
  await expect.poll(async () => (await state())['meeting']).toMatchObject({ bandevice: 1 })

  await button('静音').click()
  await page.getByText('该成员已静音').waitFor()
  await button('邀请发言').click()
  await button('确定').click()
  await page.getByText('已发送请求').waitFor()
  // This click is on the student's phone. The teacher's button turns back to muting only after the
  // student has agreed.
  await button('打开麦克风', phone).click()
  await button('静音').waitFor()

  await button('全员静音').click()
  await button('确认').click()
  await button('邀请发言').waitFor()
})

it('counts the absent beside a student who joins the class by the code', async ({ inLesson, school }) => {
  const { page, button, inviteCode } = inLesson
  const badge = page.locator('.checkin output')
  // The first number must not start with 0, so the poll waits until someone counts as present.
  await expect.poll(() => badge.innerText()).toMatch(/^[1-9]\d*\/\d+$/)
  const [present, size] = (await badge.innerText()).split('/').map(Number) as [number, number]
  await school.checkIn('Priya Nair', inviteCode)
  // A student who joins by the code adds to both numbers: 3/54 would become 4/55. The absent stay
  // at 54 - 3 = 51, which is why the last tab below is computed from the old numbers.
  await expect.poll(() => badge.innerText()).toBe(`${present + 1}/${size + 1}`)
  await page.locator('.checkin .all').click()
  await page.getByRole('tab', { name: `已签到(${present + 1})` }).waitFor()
  await page.getByRole('tab', { name: `未签到(${size - present})` }).waitFor()

  // The code must not open behind the list.
  await button('邀请', page.locator('.lesson-members')).click()
  // Playwright clicks only what isn't covered, so this click fails if the list lies over the code.
  await button('关闭', page.getByRole('region', { name: '邀请' })).click()
})
