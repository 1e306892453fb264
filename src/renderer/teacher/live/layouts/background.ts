/*
 * Gives the current layout a picture or a plain colour as its background. A picture is loaded,
 * added as a watermark on the background level and recorded in the layout with its id; a colour
 * removes that watermark and records only `rgb`. Both paths raise `newestRequest`, which is how a
 * slow download notices that it is outdated.
 */
import { hexToRgba } from '@/renderer/common/common-utils'
import { LiveBackgroundType } from '@/shared/constants'
import type { LiveBackground, LiveLayout } from '@/shared/records/live'
import { useStore } from '@/store'
import { addWatermark, Level, outputDimensions, removeWatermarks } from './output-layers'
import { loadPicture } from './picture-cache'
import { currentLayout } from './stored-layouts'

/** The newest choice wins over a picture that is still being downloaded. */
let newestRequest = 0

const removeBackgroundPicture = () => removeWatermarks(({ level }) => level === Level.background)

/** Lays the background picture under everything else, unless the layout is switched before it has loaded. */
export async function setLiveBackground(
  background: Partial<LiveBackground>,
  layout: LiveLayout | null = currentLayout(),
): Promise<void> {
  if (!background.image) return
  const request = ++newestRequest
  const { bytes, width } = await loadPicture(background.image)
  // Read again after the download, so that edits made to the layout meanwhile are kept.
  const current = currentLayout()
  if (request !== newestRequest || !current || current.name !== layout?.name) return

  removeBackgroundPicture()
  // Only ever shrinks: for an output 1280 wide, a picture of 2560 gets 0.5 and one of 640 stays at
  // 1.
  const scale = Math.min(1, outputDimensions().width / width)
  const watermarkId = addWatermark(bytes, { x: 0, y: 0, scale }, Level.background)
  if (watermarkId === undefined) return
  useStore().dispatch('live/setCurrSlide', {
    ...current,
    background: { ...background, type: LiveBackgroundType.IMAGE, watermarkId },
  })
}

export async function changeBackground(choice: { type: string; color?: string; image?: string }) {
  const { type, color, image } = choice
  if (type === LiveBackgroundType.IMAGE) return setLiveBackground({ color, image })
  const layout = currentLayout()
  if (!layout || !color) return
  // Outdates a picture still loading, which would otherwise cover the colour when it arrives.
  newestRequest++
  removeBackgroundPicture()
  const [red, green, blue] = hexToRgba(color)
  useStore().dispatch('live/setCurrSlide', {
    ...layout,
    background: { type: LiveBackgroundType.COLOR, rgb: [red, green, blue] },
  })
}
