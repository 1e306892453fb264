import { expect } from 'vitest'
import { useTile } from './actions-bar'
import type { ClientUnderTest } from './client'
import { colourOf, isMoving, tones, tonesHeard, type Camera } from './media'
import type { School } from './school'
import type { Screen } from './screen'

export const providers = [
  { name: 'TRTC', provider: 2 },
  { name: 'the SFU', provider: 3 },
]

/** Starts the meeting from the bar, with microphone and camera on. */
export async function startMeeting(
  teacher: ClientUnderTest,
  school: School,
  provider: number,
  screen?: Screen,
): Promise<void> {
  await school.control('meeting/provider', { provider })
  await useTile(teacher, '课堂互动', '开启直播', screen)
  await teacher.button('互动直播').click()
  await teacher.page.locator('.dialog-live-start .start').click()
  // The bar may hide itself.
  await teacher.page.getByText('课堂控制', { exact: true }).waitFor({ state: 'attached' })
}

/** Joins from the student's join bar. The devices are off unless they were on before. */
export async function joinMeeting(student: ClientUnderTest): Promise<void> {
  await student.button('点击加入').click()
  await student.button('退出互动').waitFor()
}

/** The microphone's or the camera's button in either bar. */
export const deviceButton = ({ page }: ClientUnderTest, name: '麦克风' | '摄像头') =>
  page.locator(`.actions-bar button[aria-label="${name}"]:not([aria-haspopup])`)

export const tileOf = ({ page }: ClientUnderTest, name: string) => page.locator('figure', { hasText: name })

/** The client shows that member's moving picture in one tile, and plays that voice and no other. */
export async function expectToSeeAndHear(
  client: ClientUnderTest,
  name: string,
  camera: Camera,
): Promise<void> {
  const tile = tileOf(client, name)
  await expect.poll(() => colourOf(tile)).toBe(camera)
  await expect.poll(() => isMoving(tile)).toBe(true)
  await expect.poll(() => tonesHeard(client.page)).toEqual([tones[camera]])
}
