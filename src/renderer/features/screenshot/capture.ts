import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import type { CaptureSource } from '@/shared/channels/screen-tools'
import type { Rect, Size } from './geometry'

/** What a display showed when the shot began, in device pixels. */
export interface FrozenFrame {
  /** A JPEG data URL. */
  url: string
  image: HTMLImageElement
}

export const pixelRatio = (): number => window.devicePixelRatio || 1

/** Captures the display, whose size is given in CSS pixels. Rejects when `signal` aborts. */
export async function captureDisplay(
  displayId: string,
  size: Size,
  signal: AbortSignal,
): Promise<FrozenFrame> {
  const stream = await openStream(await getScreenSource(displayId), size)
  const video = document.createElement('video')
  video.muted = true
  video.srcObject = stream
  const stop = () => {
    video.srcObject = null
    for (const track of stream.getTracks()) track.stop()
  }
  signal.addEventListener('abort', stop)
  try {
    signal.throwIfAborted()
    await video.play()
    // The first frames may still show the menu from which the shot was started.
    await new Promise(requestAnimationFrame)
    await sleep(200)
    signal.throwIfAborted()
    const url = getScreenCover(video, size)
    const image = Object.assign(new Image(), { src: url })
    await image.decode()
    signal.throwIfAborted()
    return { url, image }
  } finally {
    stop()
  }
}

async function getScreenSource(displayId: string): Promise<CaptureSource> {
  const sources = await bridge.invoke('DESKTOP_CAPTURER_GET_SOURCES', {
    types: ['screen'],
    thumbnailSize: { width: 0, height: 0 },
  })
  const source =
    sources.length > 1 && displayId ? sources.find(each => each.display_id === displayId) : sources[0]
  if (!source) throw new Error(`No capture source for display ${displayId}`)
  return source
}

function openStream({ id }: CaptureSource, size: Size): Promise<MediaStream> {
  const width = Math.round(size.width * pixelRatio())
  const height = Math.round(size.height * pixelRatio())
  // Electron's own constraints, which the DOM's types don't know.
  const video = {
    cursor: 'never',
    mandatory: {
      chromeMediaSource: 'desktop',
      chromeMediaSourceId: id,
      minWidth: width,
      maxWidth: width,
      minHeight: height,
      maxHeight: height,
    },
  } as MediaTrackConstraints
  return navigator.mediaDevices.getUserMedia({ audio: false, video })
}

function getScreenCover(video: HTMLVideoElement, size: Size): string {
  const height = (video.videoHeight * size.width) / video.videoWidth || size.height
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(size.width * pixelRatio())
  canvas.height = Math.round(height * pixelRatio())
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg')
}

/** Replaces the canvas's content with the part of the frame under the rectangle, at full resolution. */
export function drawImage(canvas: HTMLCanvasElement, { image }: FrozenFrame, rect: Rect): void {
  const toPixels = (length: number) => Math.trunc(length * pixelRatio())
  const width = (canvas.width = toPixels(rect.width))
  const height = (canvas.height = toPixels(rect.height))
  canvas
    .getContext('2d')
    ?.drawImage(image, toPixels(rect.left), toPixels(rect.top), width, height, 0, 0, width, height)
}
