import { readFrames } from '@/renderer/common/capture/frame-reader'
import type { FillMode } from './engine-types'

/**
 * Draws a track into an element: a layer as its first child, with a centred canvas in it. A canvas that fills
 * the element really is larger than it, so that moving the layer sideways shows another part of the picture.
 */
export class VideoView {
  private readonly layer = document.createElement('div')
  private readonly canvas = document.createElement('canvas')
  // Desynchronized, a frame goes straight to the compositor, as a video's does, and the page is not repainted.
  private readonly context = this.canvas.getContext('2d', {
    alpha: false,
    desynchronized: true,
    willReadFrequently: true,
  })!
  private pixels?: ImageData
  private track?: MediaStreamTrack
  private stopReading?: () => void

  constructor(
    private readonly element: HTMLElement,
    /** Called when a frame finds that the element has left the document. */
    private readonly onDetached: () => void = () => {},
  ) {
    this.layer.style.cssText = `position: absolute; inset: 0; display: flex; align-items: center;
      justify-content: center; container-type: size; visibility: hidden; pointer-events: none`
    this.canvas.style.flex = 'none'
    this.setFillMode('fill')
    this.layer.append(this.canvas)
    if (getComputedStyle(element).position === 'static') element.style.position = 'relative'
    element.style.overflow = 'hidden'
    element.prepend(this.layer)
  }

  setFillMode(mode: FillMode): void {
    this.canvas.style.width = `${mode === 'fill' ? 'max' : 'min'}(100cqw, 100cqh * var(--ratio, 1))`
  }

  /** Without a track the view is empty. */
  show(track?: MediaStreamTrack): void {
    if (track === this.track) return
    this.track = track
    this.stopReading?.()
    this.pixels = undefined
    if (track?.readyState !== 'live') {
      this.layer.style.visibility = 'hidden'
      return
    }
    this.stopReading = readFrames(track, frame => this.draw(frame))
  }

  remove(): void {
    this.show(undefined)
    this.layer.remove()
  }

  private async draw(frame: VideoFrame): Promise<void> {
    if (!this.element.isConnected) {
      this.stopReading?.()
      return this.onDetached()
    }
    // Without a GPU, `drawImage` of a frame costs several times as much as this copy.
    const pixels = this.pixelsFor(frame.visibleRect!)
    await frame.copyTo(pixels.data, { format: 'RGBA' })
    this.context.putImageData(pixels, 0, 0)
  }

  private pixelsFor({ width, height }: DOMRectReadOnly): ImageData {
    if (this.pixels?.width === width && this.pixels.height === height) return this.pixels
    if (this.canvas.width !== width || this.canvas.height !== height) {
      Object.assign(this.canvas, { width, height })
    }
    this.canvas.style.setProperty('--ratio', String(width / height))
    this.layer.style.visibility = ''
    return (this.pixels = new ImageData(width, height))
  }
}
