import { sleep } from '@/renderer/common/common-utils'
import { mergePresentation, unsentSlides, updateSlides } from '@/renderer/features/slides/presentation-calls'
import { slideImageUploader } from '@/renderer/features/slides/slide-image-uploader'
import { SlideStatus } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { sameId } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { createUntilAnswered } from '../create-until-answered'
import type { PageImages } from './page-images'
import type { PdfDocument } from '@/renderer/features/slides/pdf-document'

/** The lesson can start after so many pages. */
const firstPages = 3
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
  private readonly uploads = new Map<Slide, Promise<boolean>>()
  private readonly shown = new Set<Slide>()
  private readonly lessonId = useStore().state.lesson?.lessonId
  private currentIndex = 0
  private isDelayed = false
  private retryTimer?: ReturnType<typeof setTimeout>
  private fetchTimer?: ReturnType<typeof setTimeout>

  constructor(private readonly options: Options) {
    const { title, pdf, existing } = options
    const slides = Array.from({ length: pdf.total }, (_, index) => pageSlide(index))
    this.presentation = existing ?? { title, width: pdf.width, height: pdf.height, version: '5.0', slides }
    options.signal.addEventListener('abort', () => void this.deliverShown())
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
    if (slide) this.shown.add(slide)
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
    const isUploaded = await this.upload(slides)
    const ok = await createUntilAnswered(this.presentation, { signal, onDelayed: () => this.reportDelay() })
    if (signal.aborted) return
    onCreated(ok)
    if (ok && !isUploaded) this.retryLater()
  }

  private send(slides: Slide[]): void {
    this.enqueue(async () => {
      // During an outage the retry takes everything along.
      if (this.presentation.id && !this.retryTimer) await this.deliver(slides)
    })
  }

  private async deliver(slides: Slide[]): Promise<void> {
    if (await this.sendPictures(slides)) this.isDelayed = false
    else this.retryLater()
  }

  /** The class keeps the pages that it was shown, also if the teacher went on before they were sent. */
  private async deliverShown(): Promise<void> {
    const isMissing = ({ id, status }: Slide) =>
      id && (status === SlideStatus.HASIMAGE || status === SlideStatus.UPLOADED)
    while (this.isInLesson()) {
      const missing = [...this.shown].filter(isMissing)
      if (missing.length === 0) return
      if (!(await this.sendPictures(missing))) await sleep(retryDelay)
    }
  }

  private isInLesson = () => sameId(useStore().state.lesson?.lessonId, this.lessonId)

  /** Uploads those of the slides that are drawn, and hands them to the service in one update. */
  private async sendPictures(slides: Slide[]): Promise<boolean> {
    const { presentation } = this
    const isUploaded = await this.upload(slides)
    if (!this.isInLesson()) return false
    const isSent = unsentSlides(presentation).length === 0 || (await updateSlides(presentation))
    return isUploaded && isSent
  }

  /** Returns false at the first failure. */
  private async upload(slides: Slide[]): Promise<boolean> {
    for (const slide of slides) {
      if (slide.status !== SlideStatus.HASIMAGE) continue
      if (this.options.signal.aborted && !this.shown.has(slide)) return false
      const upload = this.uploads.get(slide) ?? this.store(slide)
      this.uploads.set(slide, upload)
      if (!(await upload)) return false
    }
    return true
  }

  private async store(slide: Slide): Promise<boolean> {
    try {
      const key = await slideImageUploader.upload((await this.options.images.get(slide.oIndex!))!)
      Object.assign(slide, { key, cover: slideImageUploader.qiniuDomain + key, status: SlideStatus.UPLOADED })
      return true
    } catch (error) {
      console.error(`[pdf] page ${slide.oIndex! + 1} was not uploaded:`, (error as Error).message)
      return false
    } finally {
      this.uploads.delete(slide)
    }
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
