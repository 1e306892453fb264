import type { Show } from './addin'
import type { ClientUnderTest } from './client'

/** Turns to a problem's slide and sends it by mouse, with the limit on this card. Returns the problem's id. */
export async function sendProblem(
  client: ClientUnderTest & Show,
  slide: number,
  limit = '不限时',
): Promise<string> {
  const problemId = await client.addin.goTo(slide)
  await client.button('发送题目').click()
  await client.button(limit).click()
  const dialog = client.page.locator('.problem-select-time')
  await client.button('发送', dialog).click()
  await dialog.waitFor({ state: 'detached' })
  return problemId
}
