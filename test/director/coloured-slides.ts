import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { RecordMode } from '../../src/shared/director-constants'
import type { DirectorSlide } from '../../src/shared/records/director'
import type { Rig } from '../support/rig'
import { createScheme } from './director'
import { classroomIdOf, putOnAir } from './on-air'

const slides = (): DirectorSlide[] =>
  ['#e01010', '#1010e0'].map((color, position) => ({
    index: position + 1,
    title: color,
    shapes: [],
    background: { type: 'solid', color },
  }))

/**
 * A red and a blue slide on air, on a small screen. The lesson window may still be loading. No folder is chosen for
 * recordings, so they go to the user's desktop: `location`.
 */
export async function withColouredSlides(rig: Rig, mode: 'record' | 'live') {
  await rig.screen('1280x720')
  const teacher = await rig.school.phoneOf('林晓燕')
  const scheme = await createScheme(teacher, { classroomId: await classroomIdOf(teacher), slides })
  const client = await rig.signedIn()
  const location = join(client.profile, 'Desktop')
  await mkdir(location)
  const onAir = await putOnAir(client, scheme, {
    mode: mode === 'live' ? RecordMode.LIVE : RecordMode.RECORD,
  })
  return { client, location, ...onAir }
}

/** Previews the slide at this index on the station, and puts it on air. */
export async function switchTo(station: Page, index: number): Promise<void> {
  const slide = station.locator('.station-slides li').nth(index)
  await slide.hover()
  await slide.getByRole('button', { name: '预览画面' }).click()
  await station.locator('.station-preview').hover()
  await station.getByRole('button', { name: '切换画面' }).click()
  await slide.getByText('正在播放').waitFor()
}
