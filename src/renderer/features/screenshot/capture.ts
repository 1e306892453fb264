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

/** Rejects when `signal` aborts. A new window may not have its size yet, so nothing here depends on that. */
export async function captureDisplay(displayId: string, signal: AbortSignal): Promise<FrozenFrame> {
  return handleStream(await openStream(await getScreenSources(displayId)), signal)
}

/** Takes one frame and stops the stream. */
async function handleStream(stream: MediaStream, signal: AbortSignal): Promise<FrozenFrame> {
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
    const url = getScreenCover(video)
    const image = Object.assign(new Image(), { src: url })
    await image.decode()
    signal.throwIfAborted()
    return { url, image }
  } finally {
    stop()
  }
}

/** Asks for all screens and returns this display's. */
async function getScreenSources(displayId: string): Promise<CaptureSource> {
  const sources = await bridge.invoke('DESKTOP_CAPTURER_GET_SOURCES', {
    types: ['screen'],
    thumbnailSize: { width: 0, height: 0 },
  })
  const source =
    sources.length > 1 && displayId ? sources.find(each => each.display_id === displayId) : sources[0]
  if (!source) throw new Error(`No capture source for display ${displayId}`)
  return source
}

function openStream({ id }: CaptureSource): Promise<MediaStream> {
  const width = Math.round(screen.width * pixelRatio())
  const height = Math.round(screen.height * pixelRatio())
  // Electron's own constraints, which the DOM's types don't know.
  const video = {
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

function getScreenCover(video: HTMLVideoElement): string {
  const canvas = document.createElement('canvas')
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
  canvas.getContext('2d')?.drawImage(video, 0, 0)
  return canvas.toDataURL('image/jpeg')
}

/** Replaces the canvas's content with the part of the frame under the rectangle, at full resolution. */
export function drawImage(
  canvas: HTMLCanvasElement,
  { image }: FrozenFrame,
  rect: Rect,
  display: Size,
): void {
  canvas.width = Math.trunc(rect.width * pixelRatio())
  canvas.height = Math.trunc(rect.height * pixelRatio())
  const inFrame = (length: number) => Math.trunc((length * image.naturalWidth) / display.width)
  const region = [inFrame(rect.left), inFrame(rect.top), inFrame(rect.width), inFrame(rect.height)] as const
  canvas.getContext('2d')?.drawImage(image, ...region, 0, 0, canvas.width, canvas.height)
}
