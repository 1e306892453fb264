import { sleep } from '@/renderer/common/common-utils'
import { shallowReactive } from 'vue'
import type { PdfDocument } from '@/renderer/features/slides/pdf-document'

const longestTurn = 3000

/** The pictures of a document's pages, each drawn once. They stay compressed and outside the page's heap. */
export class PageImages {
  /** By page index: the picture's address, null if drawing failed, or undefined before it is drawn. */
  readonly urls = shallowReactive<(string | null | undefined)[]>([])
  private readonly drawings = new Map<number, Promise<Blob | undefined>>()
  /** The pages that are not being drawn yet, in the order in which they were last asked for. */
  private readonly waiting = new Map<number, () => void>()
  private isDrawing = false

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
    const begin = this.waiting.get(index)
    if (begin) {
      this.waiting.delete(index)
      this.waiting.set(index, begin)
    }
    return drawing
  }

  /** The page that was asked for last goes first: the teacher may have leafed past the others. */
  private async takeTurn(index: number): Promise<void> {
    if (this.isDrawing) await new Promise<void>(begin => this.waiting.set(index, begin))
    this.isDrawing = true
  }

  private endTurn(): void {
    const next = [...this.waiting].at(-1)
    if (!next) return void (this.isDrawing = false)
    const [index, begin] = next
    this.waiting.delete(index)
    begin()
  }

  private async draw(index: number): Promise<Blob | undefined> {
    await this.takeTurn(index)
    const drawing = this.pdf.draw(index)
    // A page that takes very long does not hold up the others.
    void Promise.race([drawing.catch(() => {}), sleep(longestTurn)]).then(() => this.endTurn())
    try {
      const picture = await drawing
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
