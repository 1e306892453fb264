// Steps of a teacher's video live, in Chinese.
import type { Locator, Page } from 'playwright-core'
import { clickThere, useTile } from './actions-bar'
import type { ClientUnderTest } from './client'
import { receivedFrame } from './live'
import { cameraArgs } from './media'
import type { Screen } from './screen'
import { waitFor } from './waiting'

/** A red camera and a made-up screen. Without one, a headless Chromium opens a picker that swallows all clicks. */
export const headlessLiveArgs = async () => [...(await cameraArgs('red')), '--use-fake-ui-for-media-stream']

/** Takes a step that starts a screen capture. Until that runs, Chromium's hidden picker swallows the page's clicks. */
export async function startingCapture(page: Page, step: () => Promise<unknown>): Promise<void> {
  const capture = await page.evaluateHandle(() => {
    const state = { asked: 0, opened: 0 }
    const getUserMedia = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async constraints => {
      if (!JSON.stringify(constraints?.video ?? '').includes('desktop')) return getUserMedia(constraints)
      state.asked++
      return getUserMedia(constraints).finally(() => state.opened++)
    }
    return state
  })
  await step()
  // The computer's sound is a capture of its own.
  await waitFor(() => capture.evaluate(({ asked, opened }) => asked > 0 && opened === asked), 'the capture')
}

/** Waits for the start dialog, and until its devices are set up. */
export async function readyVideoDialog({ page }: ClientUnderTest): Promise<Locator> {
  const dialog = page.getByRole('dialog', { name: '视频直播' })
  await dialog.getByRole('button', { name: '开启直播', disabled: false }).waitFor()
  return dialog
}

export async function openVideoDialog(client: ClientUnderTest, screen?: Screen): Promise<Locator> {
  await useTile(client, '课堂互动', '开启直播', screen)
  await startingCapture(client.page, async () => {
    const option = client.button('视频直播')
    await (screen ? clickThere(option, screen) : option.click())
    await readyVideoDialog(client)
  })
  return readyVideoDialog(client)
}

/** Returns once the live runs and the bar shows its controls. */
export async function startVideoLive(client: ClientUnderTest, dialog: Locator): Promise<void> {
  await client.button('开启直播', dialog).click()
  await dialog.waitFor({ state: 'detached' })
  // The bar may hide itself.
  const controls = { name: '桌面录制', exact: true, includeHidden: true }
  await client.page.getByRole('button', controls).first().waitFor({ state: 'attached' })
}

function nameOf(pixel: number[]): string {
  const strong = ['red', 'green', 'blue'].filter((_, index) => pixel[index]! > 100)
  return ['dark', strong[0], 'mixed', 'light'][strong.length]!
}

/** The received picture's size, and its colours at these points of the 1920 x 1080 canvas. For `expect.poll`. */
export async function receivedColours(
  { service }: ClientUnderTest,
  points: Record<string, [x: number, y: number]>,
) {
  const frame = await receivedFrame(service)
  if (!frame) return undefined
  const colours = Object.entries(points).map(
    ([name, [x, y]]) => [name, nameOf(frame.color(x / 1920, y / 1080))] as const,
  )
  return { size: `${frame.width}x${frame.height}`, ...Object.fromEntries(colours) }
}
