import type { Dimensions } from '@/shared/live-engine'
import { createSurface } from './surface'

/** A PNG or JPEG picture that is drawn into every frame. It is scaled once for each size. */
export class StillPicture {
  /** Undefined until it is decoded. */
  size?: Dimensions
  private bitmap?: ImageBitmap
  private scaled?: OffscreenCanvas
  private isClosed = false

  constructor(bytes: Uint8Array, onError: (error: unknown) => void) {
    createImageBitmap(new Blob([bytes as BlobPart])).then(bitmap => {
      if (this.isClosed) return bitmap.close()
      this.bitmap = bitmap
      this.size = { width: bitmap.width, height: bitmap.height }
    }, onError)
  }

  scaledTo({ width, height }: Dimensions): OffscreenCanvas {
    if (this.scaled?.width === width && this.scaled.height === height) return this.scaled
    const context = createSurface({ width, height }, true)
    context.imageSmoothingQuality = 'high'
    context.drawImage(this.bitmap!, 0, 0, width, height)
    return (this.scaled = context.canvas)
  }

  close(): void {
    this.isClosed = true
    this.bitmap?.close()
  }
}
