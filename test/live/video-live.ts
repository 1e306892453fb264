// Steps of a teacher's video live, in Chinese.
import type { Locator } from 'playwright-core'
import { useTile } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { receivedFrame } from '../support/live'
import { cameraArgs } from '../support/media'

/** A red camera and a made-up screen. Without one, a headless Chromium opens a picker that swallows all clicks. */
export const headlessLiveArgs = async () => [...(await cameraArgs('red')), '--use-fake-ui-for-media-stream']

/** Waits for the start dialog, and until its devices are set up. */
export async function readyVideoDialog({ page }: ClientUnderTest): Promise<Locator> {
  const dialog = page.getByRole('dialog', { name: '视频直播' })
  await dialog.getByRole('button', { name: '开启直播', disabled: false }).waitFor()
  return dialog
}

export async function openVideoDialog(client: ClientUnderTest): Promise<Locator> {
  await useTile(client, '课堂互动', '开启直播')
  await client.button('视频直播').click()
  return readyVideoDialog(client)
}

/** Returns once the live runs and the bar shows its controls. */
export async function startVideoLive(client: ClientUnderTest, dialog: Locator): Promise<void> {
  await client.button('开启直播', dialog).click()
  await dialog.waitFor({ state: 'detached' })
  await client.button('桌面录制').first().waitFor({ state: 'attached' })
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
