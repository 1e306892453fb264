/*
 * Makes the first read of each listed page fail, then checks that the page reports the failure and
 * fills in after a retry.
 */
import { expect, it } from '../support/fixtures'
import { speaker } from './students'

const message = '弹性势能守恒'

/** The pages, and the calls that they need. */
const pages = {
  '/contributions': '/api/v3/lesson/tougao/list',
  [`/wordcloudpost?type=post&keyword=${message}`]: '/api/v3/lesson/tougao/wordcloud/detail',
}

it('says that a list could not be read, never that it is empty, and reads it again', async ({
  inLesson: client,
  school,
}) => {
  const student = await speaker(school, client.inviteCode)
  await student.post(message)
  await school.fail('/api/v3/user/config', { status: 503 }) // says whether names may be shown
  for (const [route, path] of Object.entries(pages)) {
    const shown = client.page.locator('.screen-page ul').getByText(message)
    await school.fail(path, { status: 500 })
    await client.open(route)
    await client.page.getByText('加载失败').waitFor()
    // Read only after the failure notice is up, so a page that is still loading can't pass. The
    // route is the message that names the page if this fails.
    expect(await shown.count(), route).toBe(0)
    await client.button('重试').click()
    await shown.first().waitFor()
    await client.page.locator('.screen-page').getByText('Priya Nair').first().waitFor()
  }
})
