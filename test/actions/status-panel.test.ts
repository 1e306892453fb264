import { AddinStatusMap, LessonAllStatus } from '@/shared/constants'
import { expect, it } from '../support/fixtures'
import { dispatchInPage, stateInPage } from '../support/page-store'

it('starts and closes the add-in’s show, and enters by itself when the show is begun again', async ({
  inLesson: client,
  rig,
}) => {
  const { page, button } = client
  const addin = await rig.addin(client)
  await addin.until(state => state.lessonId)
  await addin.press('start-show')
  await button('开始上课').click()
  await page.locator('.teacher-index.addin-screening').waitFor()
  await expect.poll(() => addin.received('tryshowpresentation')).toHaveLength(1)
  await expect
    .poll(() => addin.received('lumopadactive'))
    .toContainEqual(expect.objectContaining({ active: true }))

  async function beginAgain(): Promise<void> {
    // A show sets this a second after its start, which would undo the next line.
    await expect.poll(() => stateInPage(client, 'lessonStatus')).toBe(LessonAllStatus.lessoning)
    await dispatchInPage(client, 'setLessonStatus', LessonAllStatus.waiting)
    await client.dispatch('setAddinStatus', AddinStatusMap.INIT)
    await page.getByText('Lumora已启动，正在准备中...').waitFor()
  }
  await beginAgain()
  await dispatchInPage(client, 'setLessonStatus', LessonAllStatus.canStartLesson)
  await page.getByText('Lumora准备完毕，请继续授课').waitFor()
  await expect.poll(() => addin.received('tryshowpresentation')).toHaveLength(2)

  await beginAgain()
  await button('点击展示二维码').click()
  await button('准备中...').waitFor()
  await button('关闭', page.getByRole('complementary')).click()
  await expect.poll(() => addin.received('endshow')).toHaveLength(1)
  await button('课件').waitFor()
})
