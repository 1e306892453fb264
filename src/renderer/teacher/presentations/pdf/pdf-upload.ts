import { sleep } from '@/renderer/common/common-utils'
import { mergePresentation } from '@/renderer/features/slides/presentation-calls'
import { slideImageUploader } from '@/renderer/features/slides/slide-image-uploader'
import { SlideStatus } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { createUntilAnswered } from '../create-until-answered'
import { SlidePictures } from '../slide-pictures'
import type { PageImages } from './page-images'
import type { PdfDocument } from '@/renderer/features/slides/pdf-document'

/** The lesson can start after so many pages. */
const firstPages = 3
/** A dead connection can take minutes to fail. */
const longestFirstUpload = 10_000
const batchSize = 10
const retryDelay = 5000

interface Options {
  title: string
  pdf: Omit<PdfDocument, 'draw'>
  images: Pick<PageImages, 'get'>
  /** The presentation that the service has of this document already. Only its missing pictures are sent. */
  existing?: Presentation
  /** Aborts when the document is closed. After that, only pages that the class was shown are sent. */
  signal: AbortSignal
  /** The service has accepted the presentation, or has not. */
  onCreated: (ok: boolean) => void
  /** Called once for each outage of the storage or the service. */
  onDelayed: () => void
}

/** Turns one opened PDF into the lesson's presentation, while the teacher already teaches from it. */
export class PdfUpload {
  private readonly presentation: Presentation
  /** Uploads and service calls run one after another, beside the drawing. */
  private queue = Promise.resolve()
  /** The slides that the teacher shows don't wait in that queue. */
  private urgent = Promise.resolve()
  private readonly pictures: SlidePictures
  private currentIndex = 0
  private isDelayed = false
  private retryTimer?: ReturnType<typeof setTimeout>
  private fetchTimer?: ReturnType<typeof setTimeout>

  constructor(private readonly options: Options) {
    const { title, pdf, existing } = options
    const slides = Array.from({ length: pdf.total }, (_, index) => pageSlide(index))
    this.presentation = existing ?? { title, width: pdf.width, height: pdf.height, version: '5.0', slides }
    const { presentation } = this
    this.pictures = new SlidePictures({
      presentation,
      store: slide => this.store(slide),
      signal: options.signal,
    })
  }

  /** Draws all pages, from the teacher's onwards first. The pauses leave the page time for the teacher. */
  async run(): Promise<void> {
    const { slides } = this.presentation
    void slideImageUploader.getToken()
    await sleep(1500)
    const drawn: Slide[] = []
    const left = [...slides]
    while (left.length > 0 && !this.options.signal.aborted) {
      const next = left.findIndex(({ oIndex }) => oIndex! >= this.currentIndex)
      const [slide] = left.splice(Math.max(next, 0), 1)
      drawn.push(slide!)
      await this.draw(slide!)
      if (!this.options.existing && drawn.length === Math.min(firstPages, slides.length))
        this.enqueue(() => this.create([...drawn]))
      else if (drawn.length % batchSize === 0 || left.length === 0) this.send([...drawn])
      await sleep(300)
    }
    this.fetchLater()
  }

  /** The class is about to get this slide: its picture goes first, and is announced as soon as it is stored. */
  async recheck(index: number): Promise<void> {
    this.currentIndex = index
    const slide = this.presentation.slides[index]
    if (slide) this.pictures.shown.add(slide)
    if (!slide?.id || slide.status === SlideStatus.UPDATEPRESENTATION) return
    await this.draw(slide)
    // A teacher who leafs through the document would otherwise start an upload with each page.
    this.urgent = this.urgent.then(() =>
      this.currentIndex === index ? this.deliver([slide]) : this.send([slide]),
    )
    this.fetchLater()
  }

  private async draw(slide: Slide): Promise<void> {
    const picture = await this.options.images.get(slide.oIndex!)
    if (picture && slide.status === SlideStatus.INIT) slide.status = SlideStatus.HASIMAGE
  }

  private enqueue(task: () => Promise<void>): void {
    this.queue = this.queue
      .then(() => (this.options.signal.aborted ? undefined : task()))
      .catch((error: unknown) => console.error('[pdf] upload failed:', error))
  }

  /** Creates the presentation also if these pages could not be uploaded, so that the lesson can start. */
  private async create(slides: Slide[]): Promise<void> {
    const { signal, onCreated } = this.options
    const isUploaded = await Promise.race([this.pictures.upload(slides), sleep(longestFirstUpload)])
    if (!isUploaded) this.retryLater()
    const ok = await createUntilAnswered(this.presentation, { signal, onDelayed: () => this.reportDelay() })
    if (!signal.aborted) onCreated(ok)
  }

  private send(slides: Slide[]): void {
    this.enqueue(async () => {
      // During an outage the retry takes everything along.
      if (this.presentation.id && !this.retryTimer) await this.deliver(slides)
    })
  }

  private async deliver(slides: Slide[]): Promise<void> {
    if (await this.pictures.send(slides)) this.isDelayed = false
    else this.retryLater()
  }

  private async store(slide: Slide): Promise<void> {
    const key = await slideImageUploader.upload((await this.options.images.get(slide.oIndex!))!)
    Object.assign(slide, { key, cover: slideImageUploader.qiniuDomain + key })
  }

  private retryLater(): void {
    if (this.options.signal.aborted || this.retryTimer) return
    this.reportDelay()
    this.retryTimer = setTimeout(() => {
      this.retryTimer = undefined
      // In batches, the teacher's slide first, so that the class need not wait for a long document.
      const { slides } = this.presentation
      const ordered = [...slides.slice(this.currentIndex), ...slides.slice(0, this.currentIndex)]
      while (ordered.length > 0) this.send(ordered.splice(0, batchSize))
    }, retryDelay)
  }

  private reportDelay(): void {
    if (!this.isDelayed) this.options.onDelayed()
    this.isDelayed = true
  }

  private fetchLater(): void {
    const { signal } = this.options
    clearTimeout(this.fetchTimer)
    this.fetchTimer = setTimeout(
      () => this.enqueue(() => mergePresentation(this.presentation, { signal })),
      5000,
    )
  }
}

const pageSlide = (index: number): Slide => ({
  id: '',
  slideId: crypto.randomUUID(),
  index,
  oIndex: index,
  note: '',
  shapes: [],
  key: '',
  cover: deployment.slidePlaceholder,
  status: SlideStatus.INIT,
})
