/*
 * Takes an online meeting through a lesson, once from each side. First the teacher's client
 * changes accounts, gets over a failed start, and reopens and ends the meeting, while a student's
 * socket hears of its start and end. Then the teacher is only a phone and a socket, and the
 * student's client goes from a slide through account binding to the invitation and back. Each step
 * needs the state that the one before it left.
 */
import { spawn } from 'node:child_process'
import { deployment } from '@/shared/deployment'
import { pressBar, useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { cardsOf, presentAsTeacher } from '../support/student'

it('starts a meeting on another account, closes once its program runs, and ends it from the bar', async ({
  inLesson,
  rig,
  school,
  skip,
}) => {
  skip(process.platform !== 'linux', 'gives another program the name of the meeting’s, as only Linux can')
  const { page, inviteCode } = inLesson
  const line = await (await school.checkIn('Priya Nair', inviteCode)).connect('student')
  const meeting = page.frameLocator('#txcontroller')
  const start = () => meeting.getByRole('button', { name: '开启会议' }).click()
  await useTile(inLesson, '课堂互动', '腾讯会议')

  // The form is in the frame, but the error and the choice of account appear in the page around
  // it.
  await meeting.getByRole('button', { name: '绑定账号' }).click()
  await page.getByText('绑定失败').waitFor()
  await page.getByText('陈志远（学校）').hover()
  await page.getByRole('option', { name: '陈志远（个人）' }).click()
  await inLesson.button('确定').click()
  await page.getByText('账号切换成功').waitFor()
  // The page offers recording only when it has been told of the machine, the permission and the screens.
  await meeting.getByRole('radio').first().waitFor()

  // Only one request fails, so the same click succeeds the second time.
  await school.fail('/authorize/meeting/start', { code: 500 })
  await start()
  await page.getByText('腾讯会议开启失败，请稍后重试').waitFor()
  await start()
  expect(await line.next('starttencentinteractive')).toMatchObject({
    url: expect.stringContaining('https://'),
  })
  await meeting.getByText('会议号').waitFor()

  // This is `sleep` with another argv[0]. The kill is also registered with the rig, in case the
  // wait below throws.
  const program = spawn('sleep', ['120'], { argv0: 'wemeetapp' })
  rig.onStop(() => program.kill())
  await page.locator('.lesson-txmeet').waitFor({ state: 'detached' })
  program.kill()

  // While it runs, the tile leads to its invitation.
  await useTile(inLesson, '课堂互动', '腾讯会议')
  await meeting.getByText('陈志远（个人） 邀请您参加腾讯会议').waitFor()
  await page.locator('.lesson-txmeet:focus').waitFor() // the presenter's keys still work
  await page.locator('.meeting-panel').getByRole('button', { name: '关闭' }).click()

  // The service's hello tells a page that starts anew of the meeting.
  await page.reload()
  await pressBar(inLesson, '课堂互动')
  await inLesson.button('结束腾讯会议').click()
  await inLesson.button('确认').click()
  await page.getByText('会议已结束').waitFor()
  await line.next('endtencentinteractive')
})

it('links a student’s account, goes on to the invitation, and leads back to the newest slide', async ({
  rig,
  school,
}) => {
  const cover = deployment.slidePlaceholder
  const { show, line, phone } = await presentAsTeacher(school, [{ cover }, { cover }])
  await phone.post('/authorize/meeting/start', { openId: 'open-1' })
  show(1)
  // The message comes back on the teacher's own line, so the service has handled slide 1 before
  // the student's client starts.
  await line.next('slidenav')
  const client = await rig.asStudent()
  const { page, button } = client
  await expect.poll(client.route).toContain('/student/ppt/')

  await button('前往腾讯会议').click()
  await button('前往绑定').click()
  const binding = page.frameLocator('#txcontroller')
  await binding.getByLabel('腾讯会议账号').fill('小林')
  // The slide changes while the student is still binding, so the newest card is no longer the one
  // they left.
  show(2)
  await expect.poll(async () => (await cardsOf(client)).at(-1)).toMatchObject({ pageIndex: 2 })
  await binding.getByRole('button', { name: '绑定账号' }).click()
  await binding.getByText('会议号').waitFor()
  await button('关闭', page.locator('.meeting-panel')).click()
  await page.locator('.lesson-ppt').waitFor()
  // The route ends in the card's index, counted from 0: with two cards it has to end in
  // /student/ppt/1.
  expect(await client.route()).toMatch(new RegExp(`/student/ppt/${(await cardsOf(client)).length - 1}$`))
})
