/*
 * Composes a video live by hand and checks the picture that reaches the service after each edit.
 * Frames, pictures and backgrounds have flat, distinct colours, so a few sampled points tell which
 * element lies where. Drags and sample points both use the units of the 1920 x 1080 canvas,
 * whatever the size of the preview or the stream. The steps build on each other: positions set
 * early are sampled again after later changes, so moving or dropping a step changes what the
 * following ones must expect.
 */
import type { Locator } from 'playwright-core'
import { PNG } from 'pngjs'
import { expect, it } from '../support/fixtures'
import { receivedFrame } from '../support/live'
import { cameraArgs } from '../support/media'
import { pageStore } from '../support/page-store'
import { openVideoDialog } from '../support/video-live'

const colors = {
  camera: [224, 16, 16],
  dark: [32, 32, 34],
  light: [238, 238, 238],
  green: [0, 200, 0],
  yellow: [240, 220, 0],
  brand: [80, 150, 245],
  hills: [35, 104, 114],
}
type Color = keyof typeof colors

/**
 * Encoding shifts colours a little, so each channel may differ by up to 35: [225, 40, 20] is off
 * by 1, 24 and 4 and still reads as camera. A pixel that matches nothing is returned as its
 * numbers, which then appear in the failure.
 */
const nameOf = (pixel: number[]) =>
  Object.entries(colors).find(([, rgb]) => rgb.every((value, n) => Math.abs(value - pixel[n]!) < 36))?.[0] ??
  String(pixel)

function pictureFile(color: Color, width: number, height: number) {
  const png = new PNG({ width, height })
  // The four bytes, red, green, blue and full opacity, repeat until every pixel is filled.
  png.data.fill(Buffer.from([...colors[color], 255]))
  return { name: `${color}.png`, mimeType: 'image/png', buffer: PNG.sync.write(png) }
}

it('sends what the teacher composes, and follows every edit while the live runs', async ({ rig }) => {
  await rig.screen('1280x720') // there is none to capture otherwise
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page } = client
  const dialog = page.locator('.live-dialog')
  const frame = (use: string) => dialog.locator(`.shape-frame[data-use=${use}]`).last()
  // Matches only a pressed button, so it can switch something off but not on.
  const toggle = (name: string) => dialog.getByRole('button', { name, exact: true, pressed: true }).click()

  /** Points are in units of the 1920 x 1080 canvas. */
  async function expectStream(width: number, ...points: [x: number, y: number, color: Color][]) {
    async function read() {
      const received = await receivedFrame(rig.service)
      // Without a frame yet, the empty result is passed on and the poll tries again. The width is
      // compared too, because it reveals the quality chosen.
      return (
        received && [received.width, ...points.map(([x, y]) => nameOf(received.color(x / 1920, y / 1080)))]
      )
    }
    // Each reading starts an ffmpeg, and a new key frame comes only once a second.
    await expect.poll(read, { interval: 500 }).toEqual([width, ...points.map(([, , color]) => color)])
  }
  async function drag(target: Locator, dx: number, dy: number): Promise<void> {
    await target.hover()
    const { x, y, width, height } = (await target.boundingBox())!
    // Converts canvas units to screen pixels: in a preview 960 pixels wide the scale is 0.5, so a
    // drag of 300 units moves the mouse by 150.
    const scale = (await dialog.locator('#J_preview').boundingBox())!.width / 1920
    await page.mouse.down()
    await page.mouse.move(x + width / 2 + dx * scale, y + height / 2 + dy * scale)
    await page.mouse.up()
  }

  await openVideoDialog(client)
  await dialog.getByRole('radio', { name: '自定义' }).click()
  await frame('image').waitFor() // the logo
  await dialog.getByRole('button', { name: '开启直播' }).click()
  await expectStream(960, [1420, 420, 'camera'], [1420, 700, 'dark'], [1658, 1000, 'brand'])

  await dialog.waitFor({ state: 'detached' })
  await page.locator('.actions-bar .bar-item').getByRole('button', { name: '摄像头' }).click()
  await client.button('直播设置').click()
  await frame('video').click()
  await drag(frame('video'), 0, 300)
  await drag(frame('video').locator('[data-direction=south]'), 0, 150)
  // The first point lay on the camera before the move and is now background; the others lie inside
  // the moved and enlarged frame.
  await expectStream(960, [1420, 400, 'dark'], [1420, 700, 'camera'], [1650, 820, 'camera'])

  await dialog.getByLabel('添加水印').setInputFiles(pictureFile('green', 400, 200))
  await expectStream(960, [380, 100, 'green'])
  await frame('image').click()
  await drag(frame('image'), 600, -500)
  await frame('image')
    .getByLabel('更换')
    .setInputFiles(pictureFile('yellow', 300, 140))
  await dialog.getByRole('button', { name: '更改背景' }).click()
  await client.button('#EEEEEE').click()
  // The new picture appears where the old one was dragged to, and the old place shows the new
  // background.
  await expectStream(960, [380, 100, 'light'], [870, 100, 'yellow'], [940, 100, 'light'])

  await client.button('背景图片 2').click()
  await expectStream(960, [1880, 1060, 'hills'])

  // The logo travels along; the teacher's pictures stay with their layout.
  await dialog.getByRole('radio', { name: '经典录屏' }).click()
  await expectStream(960, [1658, 1000, 'brand'], [1880, 1060, 'dark'])
  await dialog.getByRole('radio', { name: '自定义' }).click()
  await expectStream(960, [870, 100, 'yellow'], [1880, 1060, 'hills'], [1420, 700, 'camera'])

  await toggle('摄像头')
  await toggle('屏幕')
  await expectStream(960, [860, 420, 'brand'], [870, 100, 'yellow'])

  // Last, because it nearly doubles the cost of every frame. The pictures grow with the output.
  await dialog.getByRole('button', { name: '流畅' }).click()
  await page.keyboard.press('Escape') // closes the list only
  await dialog.getByRole('button', { name: '流畅' }).click()
  await dialog.getByRole('option', { name: '高清' }).click()
  await expectStream(1280, [860, 420, 'brand'], [620, 100, 'yellow'], [870, 100, 'yellow'])

  // The service gets the uploaded picture, and neither the logo nor anything else of this window's.
  const saved = async () =>
    (await page.evaluate<{ data: object }>('request.get(API.teacher.get_live_layout)')).data
  // An https address shows that the upload has finished. Confirming earlier could save a picture
  // that exists only in this window.
  await expect
    .poll(() => page.evaluate(`${pageStore}.then(({ state }) => state.live.currSlide.shapes.at(-1).src)`))
    .toMatch(/^https:/)
  await dialog.getByRole('button', { name: '确定' }).click()
  // The array must match in length, so exactly three shapes are saved, with the uploaded picture
  // last.
  await expect.poll(saved).toMatchObject({
    videoQuality: 2,
    layout: { 2: { shapes: [{}, {}, { src: expect.stringMatching(/yellow\.png$/), watermarkId: 0 }] } },
  })
})
