/*
 * Puts a canvas into each bound element and returns an id by which later calls find it. `start`
 * gives a preview the type of picture it shows, and `draw` copies a picture into the previews of
 * that type that can be seen. Calls with an id share one lookup, which turns an unknown id into
 * -1.
 */
import { MirrorMode, PreviewType, RenderMode } from '@/shared/live-engine'
import { resize } from './surface'

interface Preview {
  context: CanvasRenderingContext2D
  isMirrored: boolean
  /** Set while it runs. */
  type?: PreviewType
}

/** The canvases in which a window shows the camera or the mixed picture. Results are the engine's: 0 or -1. */
export class Previews {
  private readonly previews = new Map<number, Preview>()
  private lastId = 0

  bind(view: HTMLElement): number {
    if (!(view instanceof HTMLElement)) return -1
    // An element holds one preview: binding it again ends the earlier one, whose id then gives -1.
    for (const [id, { context }] of this.previews) if (context.canvas.parentElement === view) this.unbind(id)
    const canvas = Object.assign(document.createElement('canvas'), { width: 0, height: 0 })
    // The canvas takes the picture's own size in `draw`, and `object-fit` scales it to the
    // element. It stays hidden until a picture comes.
    canvas.style.cssText =
      'display: block; width: 100%; height: 100%; object-fit: contain; visibility: hidden'
    view.prepend(canvas)
    const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!
    this.previews.set(++this.lastId, { context, isMirrored: false })
    return this.lastId
  }

  unbind(id: number): number {
    return this.change(id, ({ context }) => {
      context.canvas.remove()
      this.previews.delete(id)
    })
  }

  setMode(id: number, mode: RenderMode, mirror: MirrorMode): number {
    return this.change(id, preview => {
      preview.context.canvas.style.objectFit = mode === RenderMode.kScaleToFit ? 'contain' : 'cover'
      preview.isMirrored = mirror === MirrorMode.kVideoMirrorModeEnabled
    })
  }

  start(id: number, type: PreviewType): number {
    return this.change(id, preview => {
      preview.type = type
      // Only the camera alone is flipped; the mixed picture keeps its direction. The empty value
      // removes the flip of an earlier start.
      const isMirrored = preview.isMirrored && type === PreviewType.kPreviewTypeCameraOnly
      preview.context.canvas.style.scale = isMirrored ? '-1 1' : ''
    })
  }

  stop(id: number): number {
    return this.change(id, preview => {
      // Without a type `draw` passes it over, so the last picture has to be hidden here.
      preview.type = undefined
      preview.context.canvas.style.visibility = 'hidden'
    })
  }

  /** Whether anybody can see a preview of this type. */
  isWatched = (type: PreviewType): boolean => this.watched(type).length > 0

  /** Without a picture the previews are empty. */
  draw(type: PreviewType, picture?: OffscreenCanvas): void {
    for (const { context } of this.watched(type)) {
      context.canvas.style.visibility = picture ? '' : 'hidden'
      if (!picture) continue
      resize(context.canvas, picture)
      context.drawImage(picture, 0, 0)
    }
  }

  clear(): void {
    for (const id of this.previews.keys()) this.unbind(id)
  }

  private watched(type: PreviewType): Preview[] {
    // In a hidden window nothing counts as watched, so `draw` does no work there.
    if (document.hidden) return []
    return [...this.previews.values()].filter(each => each.type === type && each.context.canvas.isConnected)
  }

  private change(id: number, step: (preview: Preview) => void): number {
    const preview = this.previews.get(id)
    if (preview) step(preview)
    return preview ? 0 : -1
  }
}
