import { desktop } from '@/renderer/common/capture/capture'

/** A screen or a window, without sound. */
export function captureSource(
  sourceId: string,
  frameRate: { min: number; max: number },
): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({
    video: desktop({
      chromeMediaSourceId: sourceId,
      minFrameRate: frameRate.min,
      maxFrameRate: frameRate.max,
    }),
  })
}
