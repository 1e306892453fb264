/*
 * Lists the screens and windows that can be shared, each with a thumbnail converted from a data
 * URL to raw BGRA pixels.
 */
import { bridge } from '@/renderer/common/bridge'
import type { CaptureSource } from './engine-types'

export async function listCaptureSources(width: number, height: number): Promise<CaptureSource[]> {
  const sources = await bridge.invoke('DESKTOP_CAPTURER_GET_SOURCES', {
    types: ['screen', 'window'],
    thumbnailSize: { width, height },
  })
  return Promise.all(
    sources.map(async ({ id, name, thumbnail }) => ({
      sourceId: id,
      sourceName: name,
      type: id.startsWith('screen:') ? 1 : 0,
      thumbBGRA: await toBGRA(thumbnail),
    })),
  )
}

async function toBGRA(dataUrl: string): Promise<CaptureSource['thumbBGRA']> {
  // A source without a thumbnail stays in the list with an image of no size.
  if (!dataUrl) return { width: 0, height: 0, buffer: new Uint8Array() }
  const bitmap = await createImageBitmap(await (await fetch(dataUrl)).blob())
  const { width, height } = bitmap
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(bitmap, 0, 0)
  bitmap.close()
  const buffer = new Uint8Array(context.getImageData(0, 0, width, height).data)
  // The canvas delivers RGBA, so the first and third byte of each pixel change places: 10, 20, 30,
  // 255 becomes 30, 20, 10, 255.
  for (let at = 0; at < buffer.length; at += 4) {
    const red = buffer[at]!
    buffer[at] = buffer[at + 2]!
    buffer[at + 2] = red
  }
  return { width, height, buffer }
}
