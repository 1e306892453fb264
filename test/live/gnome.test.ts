/*
 * Starts a video live on a GNOME desktop, where the system itself asks which screen to share. The
 * page can't see that question, so the test reads pixels from desktop screenshots and clicks at
 * fixed screen positions. PipeWire's list of nodes then shows whether the capture is running.
 */
import { execFileSync } from 'node:child_process'
import { clickBar, clickThere, useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { showPdf } from '../support/slides'
import { receivedColours } from '../support/video-live'

it("GNOME's question which screen to share stays in front until it is answered, and the capture ends with the live", async ({
  rig,
}) => {
  const desktop = await rig.gnome()
  const client = await rig.inLesson()
  const { page, button } = client
  await showPdf(client)
  await page.evaluate(() => {
    const mark = document.body.appendChild(document.createElement('div'))
    // A white strip above everything at the left edge. Seeing it light and the slide dark in the
    // received picture proves that the shared screen arrives.
    mark.style.cssText = 'position: fixed; inset: 0 auto 0 0; z-index: 999; width: 300px; background: #fff'
  })
  // Its window lies in the middle of the screen, over the dark first page.
  const question = { free: [960, 680], monitor: [960, 581], share: [1172, 428] } as const
  // A bright pixel at this spot means that the question is showing, since the slide beneath is
  // dark.
  const isAsked = async () => (await desktop.screenshot()).pixel(...question.free)[0] > 200

  await useTile(client, '课堂互动', '开启直播', desktop)
  await clickThere(button('视频直播'), desktop)
  await expect.poll(isAsked).toBe(true)
  const dialog = page.getByRole('dialog', { name: '视频直播' })
  await clickThere(button('开启直播', dialog), desktop)
  await dialog.waitFor({ state: 'detached' })
  // Asked again once the dialog has gone, because the client's windows may have changed places by
  // then.
  await expect.poll(isAsked).toBe(true)

  await desktop.click(...question.monitor)
  await desktop.doubleClick(...question.share)
  const seen = () => receivedColours(client, { mark: [100, 540], slide: [1700, 540] })
  await expect.poll(seen).toMatchObject({ mark: 'light', slide: 'dark' })
  expect(await isAsked()).toBe(false)

  const streams = () => execFileSync('pw-cli', ['ls', 'Node'], { env: desktop.env, encoding: 'utf8' })
  expect(streams()).toContain('Stream/Input/Video')
  await clickBar(client, '结束直播', desktop)
  await clickThere(button('确认'), desktop)
  // Polled, because the stream may take a moment to disappear after the live ends.
  await expect.poll(streams).not.toContain('Stream/')
})
