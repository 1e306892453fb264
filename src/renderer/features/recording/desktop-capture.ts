import { desktop } from '@/renderer/common/capture/capture'

/** A screen or a window, without sound. With a `size` every picture is fitted into it, however the source changes. */
export function captureSource(
  sourceId: string,
  frameRate: { min: number; max: number },
  size?: { width: number; height: number },
): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({
    video: desktop({
      chromeMediaSourceId: sourceId,
      minFrameRate: frameRate.min,
      maxFrameRate: frameRate.max,
      ...(size && {
        minWidth: size.width,
        maxWidth: size.width,
        minHeight: size.height,
        maxHeight: size.height,
      }),
    }),
  })
}
