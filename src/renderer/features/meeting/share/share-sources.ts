import { bridge } from '@/renderer/common/bridge'
import { ShareType } from '@/shared/constants'
import type { CaptureSource } from '../engine/engine-types'
import { getTrtcEngine } from '../engine/trtc-engine'

/** A screen or window that can be shared. */
export interface SourceEntry {
  /** The TRTC engine calls a window 0. */
  type: ShareType | 0
  id: string
  name: string
  /** The thumbnail, as an address or as the engine's pixels. */
  image?: string
  pixels?: CaptureSource['thumbBGRA']
  isLumora: boolean
}

export const thumbnailSize = { width: 112, height: 90 }

/** Leaves out our own windows. */
export async function listEngineSources(): Promise<SourceEntry[]> {
  const sources = await getTrtcEngine().getScreenCaptureSources(
    thumbnailSize.width,
    thumbnailSize.height,
    0,
    0,
  )
  return sources
    .map(({ type, sourceId, sourceName, thumbBGRA }): SourceEntry => {
      const isScreen = type === ShareType.DISPLAY
      return {
        type: isScreen ? ShareType.DISPLAY : 0,
        id: sourceId,
        name: sourceName,
        pixels: thumbBGRA,
        // The whole name: the title is often that of the presentation, whose window is the one to share.
        isLumora: !isScreen && sourceName !== '' && sourceName === document.title,
      }
    })
    .filter(({ isLumora }) => !isLumora)
}

export async function listPlatformSources(): Promise<SourceEntry[]> {
  const sources = await bridge.invoke('DESKTOP_CAPTURER_GET_SOURCES', {
    types: ['screen', 'window'],
    thumbnailSize: { width: 2 * thumbnailSize.width, height: 2 * thumbnailSize.height },
  })
  return sources.map(({ id, name, thumbnail }) => ({
    type: id.startsWith('screen:') ? ShareType.DISPLAY : ShareType.WINDOW,
    id,
    name,
    image: thumbnail,
    isLumora: false,
  }))
}

/** A canvas takes red first. */
export function toImageData({ width, height, buffer }: CaptureSource['thumbBGRA']): ImageData {
  const rgba = new Uint8ClampedArray(buffer)
  for (let at = 0; at < rgba.length; at += 4) {
    rgba[at] = buffer[at + 2]!
    rgba[at + 2] = buffer[at]!
  }
  return new ImageData(rgba, width, height)
}
