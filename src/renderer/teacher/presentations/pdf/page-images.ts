import { shallowReactive } from 'vue'
import type { PdfDocument } from '@/renderer/features/slides/pdf-document'

/** The pictures of a document's pages, each drawn once. They stay compressed and outside the page's heap. */
export class PageImages {
  /** By page index: the picture's address, null if drawing failed, or undefined before it is drawn. */
  readonly urls = shallowReactive<(string | null | undefined)[]>([])
  private readonly drawings = new Map<number, Promise<Blob | undefined>>()

  constructor(
    private readonly pdf: Pick<PdfDocument, 'draw'>,
    private readonly signal: AbortSignal,
  ) {
    signal.addEventListener('abort', () => this.urls.forEach(url => url && URL.revokeObjectURL(url)))
  }

  /** Resolves to undefined if the page cannot be drawn; the next call then tries again. */
  get(index: number): Promise<Blob | undefined> {
    const drawing = this.drawings.get(index) ?? this.draw(index)
    this.drawings.set(index, drawing)
    return drawing
  }

  private async draw(index: number): Promise<Blob | undefined> {
    try {
      const picture = await this.pdf.draw(index)
      this.signal.throwIfAborted()
      this.urls[index] = URL.createObjectURL(picture)
      return picture
    } catch (error) {
      if (!this.signal.aborted) console.error(`[pdf] page ${index + 1} cannot be drawn:`, error)
      this.drawings.delete(index)
      this.urls[index] = null
      return undefined
    }
  }
}
