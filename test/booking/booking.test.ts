/*
 * Books a recurring lesson with a meeting through the appointment dialog and then edits it from
 * its card. The service is told to refuse submissions first, and each refusal has to show where it
 * belongs before the accepted request is checked. The edit starts with details that fail to load,
 * and must still end with the same meeting. The steps share one dialog and one booking, so their
 * order matters.
 */
import { expect, it } from '../support/fixtures'

const change = '/api/v3/reservation/lesson/change'

it('books a fortnightly series with a meeting, shows refusals, and keeps the meeting through a change', async ({
  signedIn: client,
  school,
}) => {
  const { page, button } = client
  const dialog = page.locator('.class-appointment')
  const field = (name: string) => dialog.getByRole('group', { name, exact: true })
  const submit = dialog.locator('footer .button-blue')
  async function choose(name: string, option: string): Promise<void> {
    // A group can hold more than one control, and last() takes its final select. Options are
    // sought on the whole page, since Element Plus puts its dropdowns outside the dialog by
    // default.
    await field(name).locator('.el-select').last().click()
    await page.getByRole('option', { name: option }).click()
  }

  await page.locator('.home').getByRole('button', { name: '预约开课' }).click()
  await field('课堂标题').getByRole('textbox').fill('习题课')
  const refusals = [
    [50079, field('课程'), '找不到该课程'],
    [50016, field('班级'), '找不到该班级'],
    [50075, field('开课时间'), '不能早于当前时间'],
    [50077, field('开课时间'), '不要重复预定'],
    [50091, dialog.locator('footer'), '查看帮助'],
  ] as const
  // A refusal must leave the dialog open and filled in, as the next round submits the same form
  // again.
  for (const [code, place, text] of refusals) {
    await school.fail(change, { code })
    await submit.click()
    await place.getByText(text).waitFor()
  }

  await school.fail(change, { status: 502 })
  await submit.click()
  await dialog.getByText('预约失败，请重试').waitFor()

  await dialog.getByText('周期性课堂', { exact: true }).click()
  // A series cannot be submitted until its frequency and its end are chosen, which the next two
  // steps do.
  expect(await submit.isDisabled()).toBe(true)
  await choose('重复频率', '每两周')
  await choose('结束重复', '结束次数')
  await school.fail(change, { code: 50083 })
  await submit.click()
  await field('结束重复').getByText('最多支持50次').waitFor()
  // The fraction must be cut off, not rounded: 7.8 reaches the service as 7, not 8.
  await field('结束重复').getByRole('spinbutton').fill('7.8')
  await dialog.getByText('预定腾讯会议').click()
  await field('当前腾讯会议账号').getByText('林晓燕（学校）').waitFor()
  // The proposed time may have passed by now.
  await field('开课时间').locator('.el-date-editor').click()
  // The selector matches the current day, the rest of its row and the rows below, in page order,
  // so nth(1) is the following day, also when that begins a new row.
  await page
    .locator(
      '.el-date-table td.current, .el-date-table td.current ~ td, .el-date-table tr:has(.current) ~ tr td',
    )
    .nth(1)
    .click()
  // On the following day this time lies ahead, whatever the hour is now.
  await choose('开课时间', '08:05')
  await submit.click()

  const success = page.locator('.appointment-success')
  await success.getByText('主持人：林晓燕（学校）').waitFor()
  expect(await success.innerText()).toMatch(/预定成功[^]*起 每两周周/)
  expect((await client.requests(change)).at(-1)?.body).toMatchObject({
    reservationCycleType: 1,
    reservationEndType: 1,
    reservationFrequency: 7,
    meetingAutoCloudRecord: 'cloud',
    meetingTopic: expect.stringContaining(' - '),
  })
  await button('关闭', success).click()

  // A meeting that can't be read must not be submitted as "no meeting".
  const card = page.getByRole('listitem').filter({ hasText: '每两周' })
  const meeting = await card.locator('.meeting').innerText()
  await school.fail('/api/v3/lesson/meeting/tencent/meeting-detail', { status: 500 })
  // Two failures in turn: the lesson's details need the first retry, and the meeting's need the
  // refresh after it.
  await school.fail('/api/v3/reservation/lesson/detail', { status: 500 })
  await button('更多', card).click()
  await card.getByRole('button', { name: '编辑' }).click()
  await button('重试', dialog).click()
  await dialog.getByText('会议信息加载失败').waitFor()
  expect(await submit.isDisabled()).toBe(true)
  await button('刷新', dialog).click()
  await button('删除会议', dialog).waitFor()
  await field('课堂标题').getByRole('textbox').fill('习题课（改）')
  await submit.click()
  await success.getByText('修改成功').waitFor()
  // Compares the end of the meeting text read from the card before the edit, so a replaced meeting
  // would fail here.
  expect(await success.innerText()).toContain(meeting.trim().slice(-11))
  expect((await client.requests(change)).at(-1)?.body).toMatchObject({
    title: '习题课（改）',
    reservationFrequency: 7,
  })
})
