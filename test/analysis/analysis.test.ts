import { slideNumbers } from '../support/addin'
import { expect, it } from '../support/fixtures'

it("opens from the teacher's phone, goes to the class once, and closes with the slide", async ({
  inShow,
  rig,
  school,
}) => {
  const { page, button, route, addin, inviteCode } = inShow
  const remote = await rig.phone('陈志远', { join: inviteCode })
  const student = await rig.phone('Priya Nair', { join: inviteCode })
  await addin.goTo(slideNumbers.singleChoice)

  await remote.getByText('投屏答案解析').click()
  await page.getByText('正确答案: B').waitFor()
  await page.getByText('所以速度最大').waitFor()
  await button('发送全班').dblclick({ force: true })
  await student.locator('.shared-analysis', { hasText: '正确答案: B' }).waitFor()
  expect(JSON.stringify(await school.log()).match(/"op":"sendremark"/g)).toHaveLength(1)

  await addin.goTo(slideNumbers.multipleChoice)
  await expect.poll(route).toContain('#/teacher?')
})
