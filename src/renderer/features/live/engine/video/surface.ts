import type { Dimensions } from '@/shared/live-engine'

/** A canvas that lives in main memory: its pixels go to an encoder, and reading them back from a GPU is slow. */
export function createSurface(
  { width, height }: Dimensions,
  alpha = false,
): OffscreenCanvasRenderingContext2D {
  return new OffscreenCanvas(width, height).getContext('2d', { alpha, willReadFrequently: true })!
}

/** Assigning a size clears a canvas, even the size that it has. */
export function resize(canvas: Dimensions, { width, height }: Dimensions): void {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
}

/** Holds the latest frame of a video as a canvas. */
export class FrameCanvas {
  private readonly context = createSurface({ width: 1, height: 1 })
  private pixels?: ImageData
  private clearings = 0
  picture?: OffscreenCanvas

  /** Closes the frame. Frames must come one after the other. */
  async paint(frame: VideoFrame): Promise<void> {
    try {
      const { clearings } = this
      const { width, height } = frame.visibleRect!
      if (this.pixels?.width !== width || this.pixels.height !== height)
        this.pixels = new ImageData(width, height)
      const { pixels } = this
      // Without a GPU, `drawImage` of a frame costs several times as much as this copy.
      await frame.copyTo(pixels.data, { format: 'RGBA' })
      if (clearings !== this.clearings) return
      resize(this.context.canvas, pixels)
      this.context.putImageData(pixels, 0, 0)
      this.picture = this.context.canvas
    } finally {
      frame.close()
    }
  }

  clear(): void {
    this.clearings++
    this.picture = undefined
  }
}
