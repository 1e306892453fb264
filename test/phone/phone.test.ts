/*
 * Checks the student's phone page against the service: joining by scan, staying in the lesson over
 * a reload, noticing a lost service and confirming a sign-in. The last test uses the client alone
 * and hands its lesson to a colleague.
 */
import { expect, it } from '../support/fixtures'

it('lets a student scan a lesson, and keeps the student in it over a reload', async ({
  inLesson,
  rig,
  school,
}) => {
  const phone = await rig.phone('Priya Nair')
  await phone.getByRole('button', { name: '扫一扫' }).click()
  await phone.getByRole('link').click()
  await phone.getByText('已进入课堂').waitFor()
  // A dynamic code would have expired by the time of a reload.
  await expect.poll(() => phone.url()).not.toContain('join=')

  await phone.reload()
  await phone.getByText('已进入课堂').waitFor()
  await expect.poll(() => school.connected(inLesson.lessonId, 'student')).toEqual(['Priya Nair'])

  // The requests are blocked before the sockets are cut, so the phone has no way back in between
  // and must show the alert.
  await phone.route('**/api/**', route => route.abort())
  await school.control('cut')
  await phone.getByRole('alert').getByText('连接不上服务').waitFor()
})

it('does not report a sign-in for a code that no client waits for', async ({ rig, school }) => {
  // The code is real but was fetched by the test itself, so no client is waiting for it.
  const { data } = await school.console.get<{ token: string }>('/api/v3/user/login/pre-info')
  const phone = await rig.phone('林晓燕')
  await phone.goto(`${rig.service.address}/phone/?scan=${data.token}`)
  await phone.getByRole('button', { name: '确认登录' }).click()
  await phone.getByText('二维码已失效').waitFor()
})

it("hands the lesson to the console's colleague when the teacher agrees", async ({ inLesson, school }) => {
  const { lessonId, button } = inLesson
  const { colleague } = await school.control('take-over', { lessonId })
  await button('同意').click()
  // The list must hold the colleague alone, so the teacher's own client has to have left.
  await expect.poll(() => school.connected(lessonId, 'addin')).toEqual([colleague])
})
