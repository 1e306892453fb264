/*
 * Runs whole video lives against the test service and compares what the client shows with what
 * arrives there: colours in the received picture, the tone, the pushes and the list of lives.
 * `startVideoLive` needs a dialog whose devices are set up, which `openVideoDialog` and
 * `readyVideoDialog` wait for. The tests then disturb the live by minimising, a broken connection,
 * sleep, displays that come and go, or a refused screen. Where a live ends, they also check that
 * the service knows it, and in several cases that no capture is left open.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import type { LiveState } from '../../src/store/modules/live'
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { liveState, receivedTone } from '../support/live'
import { cameraArgs, sfuState, tones, watchCaptures } from '../support/media'
import { startMeeting } from '../support/meeting'
import { stateInPage } from '../support/page-store'
import {
  headlessLiveArgs,
  openVideoDialog,
  readyVideoDialog,
  receivedColours,
  startVideoLive,
} from '../support/video-live'

const calls = '/api/v3/lesson/live/new'

/** Paints the left edge of the lesson's window blue, so that the captured screen can be told in the stream. */
const markScreen = (page: Page) =>
  page.evaluate(() => {
    const mark = document.body.appendChild(document.createElement('div'))
    mark.style.cssText = 'position: fixed; inset: 0 auto 0 0; z-index: 999; width: 300px; background: #00f'
  })

/**
 * `fill` repeats the four bytes as red, green, blue and alpha over all pixels. The green of 200 is
 * above the limit of 100 in `nameOf` and the other two are 0, so the picture is told as `green`.
 */
function greenPicture() {
  const picture = new PNG({ width: 300, height: 140 })
  picture.data.fill(Buffer.from([0, 200, 0, 255]))
  return { name: 'green.png', mimeType: 'image/png', buffer: PNG.sync.write(picture) }
}

it('pushes what the teacher composed, also while minimised, and frees the devices', async ({ rig }) => {
  await rig.screen()
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button } = client
  const captures = await watchCaptures(page)
  // Returns the unfinished expectation, so that the caller picks the matcher. A new frame is
  // fetched at each try, as a change takes a while to reach the service.
  const seen = (points: Parameters<typeof receivedColours>[1]) =>
    expect.poll(() => receivedColours(client, points))
  await markScreen(page)

  const dialog = await openVideoDialog(client)
  await dialog.getByRole('radio', { name: '自定义' }).click()
  await dialog.getByLabel('添加水印').setInputFiles(greenPicture())
  // The second click must not start another live, which the single request for a push address
  // below confirms.
  await button('开启直播', dialog).dblclick()
  await dialog.waitFor({ state: 'detached' })
  // Points are given on the 1920 x 1080 canvas, though the frame is 960x540. The camera's [1420,
  // 420] is thus read at about 0.74 of the width and 0.39 of the height, near pixel (710, 210).
  await seen({ screen: [100, 500], camera: [1420, 420], picture: [150, 70], rest: [1600, 900] }).toEqual({
    size: '960x540',
    screen: 'blue',
    camera: 'red',
    picture: 'green',
    rest: 'dark',
  })
  await expect.poll(() => receivedTone(rig.service)).toBe(tones.red)
  expect(await client.requests(`${calls}/push-url`)).toHaveLength(1)

  // Without the camera the screen fills the canvas.
  await page.getByRole('button', { name: '摄像头', pressed: true }).click()
  await seen({ screen: [100, 1020], camera: [1420, 420] }).toMatchObject({ screen: 'blue', camera: 'dark' })
  await expect.poll(async () => (await captures()).filter(kind => kind === 'video')).toHaveLength(1)

  // Frames of the newest push, or 0 while there is none.
  const frames = async () => (await liveState(rig.service)).pushes.at(-1)?.frames ?? 0
  await client.send('win-minimize')
  await seen({ desktop: [100, 1020] }).toMatchObject({ desktop: 'light' })
  // The inner count is taken once and stays fixed while the outer one is polled. If it was 40, the
  // service has to reach 56 with the window minimised.
  await expect.poll(frames).toBeGreaterThan((await frames()) + 15)

  await client.open('/index')
  await expect.poll(() => liveState(rig.service)).toMatchObject({ pushes: [], lives: [{ ended: true }] })
  await expect.poll(captures).toEqual([])
})

it('says why a live is not allowed, restarts one that broke, and ends it on quitting', async ({
  rig,
  school,
}) => {
  const client = await rig.inLesson({ args: await headlessLiveArgs() })
  const { page, button } = client
  const captures = await watchCaptures(page)

  await school.control('live/forbid', { message: '学校未开通直播' })
  await useTile(client, '课堂互动', '开启直播')
  await button('视频直播').click()
  await page.getByText('学校未开通直播').waitFor()
  await button('知道了').click()
  await school.control('live/forbid', { message: '' })
  await school.fail('/api/v3/lesson/live/new/get-params', { status: 500 })
  await useTile(client, '课堂互动', '开启直播')
  await button('视频直播').click()
  await page.getByText('网络连接失败，请确认网络正常后，重新开启直播').waitFor()

  await startVideoLive(client, await openVideoDialog(client))
  await page.getByRole('button', { name: '麦克风', pressed: true }).click()
  // New pushes are refused before the running one is cut. The other way round, the client could
  // connect again in between and the live would go on.
  await school.control('live/refuse', { on: true })
  await school.control('cut-pushes')
  await page.getByText('检测到网络异常，直播已中断').waitFor()
  await expect.poll(() => liveState(rig.service)).toMatchObject({ lives: [{ ended: true }] })
  await expect.poll(captures).toEqual([])

  await school.control('live/refuse', { on: false })
  await button('开启直播').click()
  const dialog = await readyVideoDialog(client)
  await dialog.getByText('不直播仅回放').click()
  // Escape takes only the tick back, and the box still has the keyboard. The live starts before it is confirmed.
  for (const key of ['Escape', 'Space']) await page.keyboard.press(key)
  await dialog.getByText('勾选后，学生将无法观看直播').waitFor()
  // The wait for the notice begins before the click, so that a notice which goes away again isn't
  // missed. It also shows that the microphone, switched off in the live before, is still off in
  // this one.
  await Promise.all([page.getByText('学生听不到您的声音').waitFor(), startVideoLive(client, dialog)])
  // The tick arrives as `wsPush: false` on the second live, while the first, started without it,
  // has `true`. The ended live stays in the list, so its order tells the two apart.
  await expect
    .poll(() => liveState(rig.service))
    .toMatchObject({
      pushes: [{ hasVideo: true }],
      lives: [
        { ended: true, wsPush: true },
        { ended: false, wsPush: false },
      ],
    })

  // Closing the window quits the client, but the service hears first that the live is over.
  await client.send('win-close', {})
  await client.ended()
  await expect
    .poll(() => liveState(rig.service))
    .toMatchObject({ pushes: [], lives: [{ ended: true }, { ended: true }] })
})

it('is not on air when the computer wakes from a long sleep, and a meeting goes on with the devices off', async ({
  rig,
  school,
}) => {
  const client = await rig.inLesson({ args: await headlessLiveArgs() })
  const captures = await watchCaptures(client.page)
  // The signal makes the client act as if the computer had just woken up, so the test needs no
  // real sleep.
  const wakeUp = () => client.launched.process.kill('SIGUSR2')
  await startVideoLive(client, await openVideoDialog(client))
  await expect.poll(captures).toContain('video')
  wakeUp()
  await client.page.getByText('电脑休眠后直播已结束').waitFor()
  await client.button('确定').click()
  await expect.poll(() => liveState(rig.service)).toMatchObject({ pushes: [], lives: [{ ended: true }] })
  await expect.poll(captures).toEqual([])

  await startMeeting(client, school, 3)
  const peers = async () => (await sfuState(rig.service)).peers.map(({ sends }) => sends)
  await expect.poll(peers).toEqual([['audio', 'video']])
  wakeUp()
  // One peer that sends nothing: the client is still in the meeting. An empty outer list would
  // mean that it had left.
  await expect.poll(peers).toEqual([[]])
})

it('shows the display of the lesson, also when that moves, unless the teacher has chosen another', async ({
  rig,
}) => {
  await rig.screen('3840x720')
  // As on Windows computers where Electron doesn't tell which screen is which display.
  const displays = join(await rig.folder(), 'displays')
  // Sets the displays side by side from their numbers: 2 becomes `2:1280x720+1280+0`. An id
  // therefore also tells where the display begins, 1280 * (id - 1), which the calls of
  // `moveLesson` rely on.
  const connect = (...ids: number[]) =>
    writeFile(displays, ids.map(id => `${id}:1280x720+${1280 * (id - 1)}+0`).join(' '))
  await connect(1, 2, 3)
  const env = { LUMORA_DISPLAYS: displays, LUMORA_SCREEN_CAPTURE: 'unnamed' }
  const client = await rig.inLesson({ args: await cameraArgs('red'), env })
  const { page, button } = client
  const addin = await rig.addin(client)
  const screen = async () => ((await stateInPage(client, 'live')) as LiveState).varizadaConfig.screen
  const captured = async () => (await screen()).captureId
  // The message returns before the window has moved, so the position is polled until the page
  // itself reports it.
  async function moveLesson(left: number): Promise<void> {
    await client.send('move-external-screen', { left, top: 0 })
    await expect.poll(() => page.evaluate('screenX')).toBe(left)
  }

  await moveLesson(2560)
  await startVideoLive(client, await openVideoDialog(client))
  // The left edge at 2560 is where display 3 begins, as 1280 * (3 - 1) = 2560.
  expect(await captured()).toBe('screen:3:0')

  await button('桌面录制').last().click()
  await button('桌面1').click()
  await moveLesson(1280)
  // Nothing is meant to change here, and a poll would pass before a late switch. The lesson is on
  // display 2 by now, yet the chosen display 1 must still be captured.
  await page.waitForTimeout(1500)
  expect(await captured()).toBe('screen:1:0')

  // No other display takes the place of a chosen one that is gone, unless the teacher presses.
  const live = page.locator('button[aria-pressed]', { hasText: '桌面录制' })
  await button('桌面3').click()
  await expect.poll(screen).toMatchObject({ captureId: 'screen:3:0', isChosen: true })
  await connect(1, 2)
  await expect.poll(screen).toMatchObject({ enable: false })
  await connect(1, 2, 3)
  await expect.poll(screen).toMatchObject({ enable: true, captureId: 'screen:3:0' })
  await connect(1, 2)
  await expect.poll(screen).toMatchObject({ enable: false })
  // The press gives up the choice of display 3. The lesson still lies at 1280, so display 2 is
  // captured, and `isChosen: false` lets the capture follow the lesson again.
  await live.click()
  await expect.poll(screen).toMatchObject({ enable: true, captureId: 'screen:2:0', isChosen: false })

  // The client stores displays a moment after they change: until then it still counts the three from before.
  const stored = async () => (await client.state())['displays']
  await expect.poll(stored).toHaveLength(2)
  await connect(1, 2, 3)
  await expect.poll(stored).toHaveLength(3)
  // PowerPoint finds out by itself, and would begin its show on the primary display.
  await addin.until(({ displays }) => displays === 3)
  await addin.press('use-display', { display: 2 })
  await addin.startShow()
  // The lesson's window hasn't moved from display 2, so it is the slide show that takes the
  // capture to display 3. This works because the display is no longer a chosen one.
  await expect.poll(captured).toBe('screen:3:0')
})

it('says so if the system forbids recording the screen, and goes out without it', async ({ rig }) => {
  const env = { LUMORA_PLATFORM: 'darwin', LUMORA_SCREEN_CAPTURE: 'refused' }
  const client = await rig.inLesson({ args: await headlessLiveArgs(), env })
  const warning = client.page.getByText('请在系统隐私设置中允许Lumora使用屏幕录制')
  // These are the steps of `openVideoDialog`, taken singly so that the warning can be awaited
  // before the dialog is ready.
  await useTile(client, '课堂互动', '开启直播')
  await client.button('视频直播').click()
  await warning.waitFor()
  await startVideoLive(client, await readyVideoDialog(client))
  await warning.waitFor({ state: 'detached' })

  // The button shows it as off, and tries again.
  const screenButton = client.page.locator('button[aria-pressed]', { hasText: '桌面录制' })
  await expect.poll(() => screenButton.getAttribute('aria-pressed')).toBe('false')
  await screenButton.click()
  await warning.waitFor()
  await expect.poll(() => screenButton.getAttribute('aria-pressed')).toBe('false')
})
