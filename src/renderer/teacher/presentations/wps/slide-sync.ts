import { sleep } from '@/renderer/common/common-utils'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { unsentSlides, updateSlides } from '@/renderer/features/slides/presentation-calls'
import { ServiceSlides } from '@/renderer/features/slides/service-slides'
import { lastPlaceIn } from '@/renderer/features/slides/shown-slide'
import { slideImageUploader } from '@/renderer/features/slides/slide-image-uploader'
import type {
  BaseInfo,
  DocumentChange,
  DocumentShape,
  ParsedSlide,
  SlidesMessage,
  SvgSlide,
  ToDocumentPage,
  UploadedSlide,
} from '@/shared/cloud-document'
import { LessonAllStatus, SlideStatus, wpsQuickStartSlideCount } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import { mediaShapeType, type Presentation, type Slide, type SlideShape } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { shallowReactive } from 'vue'
import { createUntilAnswered } from '../create-until-answered'
import { applyChange, newSlide } from './document-change'
import { PictureRequests } from './picture-requests'
import { boxOf, problemFromTags, tagOf } from './problem-tags'
import { svgToJpeg } from './svg-picture'

/** The head start that a long document gets for its pictures. */
const startDelay = 5000
const resendDelay = 10_000
/** The pause before slides that came as SVG are drawn. */
const svgDelay = 100

export interface SyncOptions {
  post: (message: ToDocumentPage) => void
  /** The presentation can't be created yet. It is tried again. */
  onDelayed: () => void
  /** The service has answered the request to create the presentation. */
  onCreated: (ok: boolean) => void
  /** These slides have got their videos and problems. */
  onParsed: (slides: Slide[]) => void
  /** Slides were added, removed or moved. */
  onChanged: () => void
  /** A document that is opened again goes on with this slide, counted from 0. */
  onResumed: (index: number) => void
}

/**
 * Keeps the lesson's presentation equal to one cloud document. The page's messages name slides by position, so
 * they are handled strictly in turn: each waits until the service has the ones before it.
 */
export class SlideSync {
  readonly presentation: Presentation
  private readonly store = useStore()
  private readonly lifetime = new AbortController()
  private readonly signal = this.lifetime.signal
  /** A slide's own `shapes` holds only the media, which the class gets too. */
  private readonly documentShapes = new Map<Slide['WPSSlideId'], DocumentShape[]>()
  private readonly pictures: PictureRequests
  /** The service's ids of slides that were deleted. */
  private readonly deleted = new Set<string>()
  private serviceSlides = new ServiceSlides([])
  private queue = Promise.resolve()
  /** More pictures were wanted while no slide was parsed yet. */
  private pending = false
  private startTimer?: ReturnType<typeof setTimeout>
  /** Pictures of slides that came as SVG, by the service's ids, until the storage has them. */
  private readonly drawings = new Map<string, Blob>()
  /** Runs after the service could not be told of slides. */
  private resendTimer?: ReturnType<typeof setTimeout>

  constructor(
    { title, width, height, total, uploadSlides }: BaseInfo,
    private readonly options: SyncOptions,
    /** The lesson's documents of this title, until all slides have been compared with theirs. */
    private earlier: readonly Presentation[] = [],
  ) {
    const scale = Math.min(screen.width / width, screen.height / height)
    this.presentation = shallowReactive({
      title,
      width: width * scale,
      height: height * scale,
      version: '5.0',
      slides: Array.from({ length: total }, (_, index) => newSlide(index)),
    })
    this.pictures = new PictureRequests(() => this.slides, options.post)
    if (uploadSlides?.length) this.handle({ op: 'uploadfirstslides', data: uploadSlides })
    else this.pictures.askForFirst()
  }

  get slides(): Slide[] {
    return this.presentation.slides
  }

  handle({ op, data }: SlidesMessage): void {
    this.inTurn(op, () => {
      if (op === 'changeslides') return this.onChange(data)
      if (op === 'uploadfirstslides') return this.onFirstPictures(data)
      if (op === 'uploadslides') return this.onPictures(data)
      return this.onParsed(data as ParsedSlide[], op === 'parsefirstslides')
    })
  }

  /** One slide that can't be drawn drops them all. */
  handleSvg(list: SvgSlide[]): void {
    this.inTurn('slidesvg', async () => {
      await sleep(svgDelay)
      const pictures = await Promise.all(list.map(({ svg }) => svgToJpeg(svg)))
      list.forEach(({ id }, n) => this.drawings.set(String(id), pictures[n]!))
      await this.sendPictures()
    })
  }

  /** Resolves to whether the storage has all drawings. */
  private async storeDrawings(): Promise<boolean> {
    const store = async ([id, picture]: [string, Blob]) => {
      this.takePictures([{ id, cover: await slideImageUploader.upload(picture) }])
      this.drawings.delete(id)
    }
    const stored = await Promise.allSettled([...this.drawings].map(store))
    return stored.every(({ status }) => status === 'fulfilled')
  }

  /** Asks for this slide's picture ahead of the others, if it has none. */
  hurry(slide: Slide): void {
    if (slide.status === SlideStatus.PARSED) this.pictures.askFor([slide])
  }

  stop(): void {
    this.lifetime.abort()
    clearTimeout(this.startTimer)
    clearTimeout(this.resendTimer)
    this.pictures.stop()
  }

  private inTurn(op: string, task: () => Promise<void>): void {
    this.queue = this.queue
      .then(() => (this.signal.aborted ? undefined : task()))
      .catch((error: unknown) => console.error(`[wps] ${op} failed:`, error))
  }

  private askForMore(): void {
    const hasAsked = this.pictures.askForMore()
    this.pending = !hasAsked && this.slides.some(({ status }) => status === SlideStatus.INIT)
  }

  private async onParsed(entries: ParsedSlide[], isNamedFirst: boolean): Promise<void> {
    entries.forEach(entry => this.takeContent(entry))
    let parsed = entries.flatMap(({ index }) => this.slides[index] ?? [])
    if (this.earlier.length > 0) {
      this.pending = true
      if (!this.slides.every(({ WPSSlideId }) => WPSSlideId)) return
      await this.resumeOrCreate()
      if (this.signal.aborted) return
      parsed = this.slides
    }
    this.options.onParsed(parsed)
    const isFirst = isNamedFirst || entries.some(({ index }) => index === 1)
    if (isFirst || this.pending) this.askForMore()
    if (isFirst && this.isLong && this.store.state.fullscreen) this.allowStart()

    // The service may have got a slide's picture before its problem was known, or an edit has changed that.
    for (const slide of parsed) {
      if (slide.key && (slide.problem || slide.shapes?.length)) slide.status = SlideStatus.UPLOADED
    }
    await this.sendPictures()
  }

  private takeContent({ index, slideId, shapes, tags }: ParsedSlide): void {
    const slide = this.slides[index]
    if (!slide) return
    slide.WPSSlideId = slideId
    if (slide.status === SlideStatus.INIT) slide.status = SlideStatus.PARSED
    if (shapes) {
      this.documentShapes.set(slideId, shapes)
      slide.shapes = mediaShapes(shapes)
      slide.text = shapes.map(({ text }) => text).join('')
    }
    if (!tags) return
    slide.tags = tags
    const problem = problemFromTags(tags, this.documentShapes.get(slideId))
    if (problem) slide.problem = { ...problem, ...(slide.id && { problemId: slide.id }) }
  }

  private async onFirstPictures(entries: UploadedSlide[]): Promise<void> {
    this.takePictures(entries)
    // It was asked for twice, and others are awaited by now.
    if (this.presentation.id) return this.sendPictures()
    this.pictures.stop()
    // The page parses the slides next.
    if (this.earlier.length > 0) return this.options.onCreated(true)
    const ok = await this.create()
    if (!this.signal.aborted) this.options.onCreated(ok)
  }

  private async create(): Promise<boolean> {
    const { signal } = this
    const ok = await createUntilAnswered(this.presentation, { signal, onDelayed: this.options.onDelayed })
    if (signal.aborted) return ok
    this.serviceSlides = new ServiceSlides(this.slides, signal)
    if (ok && this.isLong) this.startTimer = setTimeout(() => this.allowStart(), startDelay)
    else if (ok) this.allowStart()
    return ok
  }

  /** Another document may have the same title. */
  private async resumeOrCreate(): Promise<void> {
    const known = this.earlier.find(({ slides }) => isSameDocument(slides, this.slides))
    this.earlier = []
    if (known) return this.resume(known)
    if (!(await this.create()) && !this.signal.aborted) this.options.onCreated(false)
  }

  /** The document goes on where it was, with its sent questions. The service gets the edits that were made in between. */
  private async resume({ id, slides }: Presentation): Promise<void> {
    this.presentation.id = id
    this.serviceSlides = new ServiceSlides(slides, this.signal)
    for (const slide of this.slides) {
      const before = slides.find(({ WPSSlideId }) => sameId(WPSSlideId, slide.WPSSlideId))
      if (!before?.id) continue
      slide.id = slide.slideId = before.id
      if (slide.problem) slide.problem = { ...slide.problem, problemId: before.id }
    }
    const index = lastPlaceIn(this.presentation)
    await changeLesson({ presentation: id, si: index + 1, sid: this.slides[index]?.slideId })
    this.publish()
    this.options.onResumed(index)
    this.allowStart()
  }

  private async onPictures(entries: UploadedSlide[]): Promise<void> {
    this.takePictures(entries)
    this.askForMore()
    await this.sendPictures()
  }

  private takePictures(entries: UploadedSlide[]): void {
    for (const { id, index = -1, cover, key } of entries) {
      // Another slide has its index now.
      if (this.deleted.has(String(id))) continue
      // The page may still have a picture from an earlier lesson, with that lesson's id of the slide.
      const slide = this.slides.find(other => sameId(other.id, id || undefined)) ?? this.slides[index]
      if (!slide || !cover) continue
      Object.assign(slide, { cover, key: key || cover, status: SlideStatus.UPLOADED })
      this.pictures.hasCome(slide)
    }
  }

  private async sendPictures(): Promise<void> {
    clearTimeout(this.resendTimer)
    const { presentation, signal } = this
    if (!presentation.id) return
    const hasDrawings = await this.storeDrawings()
    const hasSlides = await this.sendMissedChanges()
    const hasPictures =
      unsentSlides(presentation).length === 0 || (await updateSlides(presentation, { signal }))
    if (hasDrawings && hasSlides && hasPictures) return
    // The class would get a question as it was before it was corrected.
    this.resendTimer = setTimeout(() => this.inTurn('resend', () => this.sendPictures()), resendDelay)
  }

  /** Resolves to whether the service now has the document's slides in their order. */
  private async sendMissedChanges(): Promise<boolean> {
    if (this.serviceSlides.isEqualTo(this.slides)) return true
    const ok = await this.serviceSlides.follow(this.presentation)
    if (ok) this.publish()
    return ok
  }

  private async onChange(change: DocumentChange): Promise<void> {
    const { state, dispatch } = this.store
    // The waiting room must not cover a running show, or the editor after one.
    const { lessonStatus } = state
    const hasStarted = lessonStatus === LessonAllStatus.lessoning || lessonStatus === LessonAllStatus.exit
    if (!hasStarted) dispatch('setLessonStatus', LessonAllStatus.waiting)
    try {
      if (change.operations.length > 0) await this.followChange(change)
    } finally {
      if (!hasStarted && !this.signal.aborted) dispatch('setLessonStatus', LessonAllStatus.qr)
    }
    await this.sendPictures()
  }

  private async followChange(change: DocumentChange): Promise<void> {
    const before = this.slides
    await applyChange(this.presentation, change, one => this.serviceSlides.change(this.presentation, one))
    for (const { id } of before) {
      if (id && !this.slides.some(slide => sameId(slide.id, id))) this.deleted.add(String(id))
    }
    if (this.presentation.id) this.publish()
  }

  private publish(): void {
    if (this.signal.aborted) return
    this.store.dispatch('setPresentation', { ...this.presentation })
    this.options.onChanged()
  }

  private get isLong(): boolean {
    return this.slides.length > wpsQuickStartSlideCount
  }

  /** A show that was started early goes on. */
  private allowStart(): void {
    const { state, dispatch } = this.store
    clearTimeout(this.startTimer)
    if (state.lessonStatus === LessonAllStatus.waiting)
      dispatch('setLessonStatus', LessonAllStatus.canStartLesson)
  }
}

/** Slides have ids that are unique only within their document, and it may have been edited. */
function isSameDocument(before: readonly Slide[], now: readonly Slide[]): boolean {
  const isKept = ({ WPSSlideId, text }: Slide) =>
    before.some(slide => sameId(slide.WPSSlideId, WPSSlideId) && slide.text === text)
  return 2 * now.filter(isKept).length >= Math.min(before.length, now.length)
}

/** The players here and on the students' side read a shape's box by the add-in's names. */
function mediaShapes(shapes: DocumentShape[]): SlideShape[] {
  return shapes.flatMap((shape, position) => {
    if (!shape.URL || tagOf(shape.tags, 'MOOCVIDEO') === undefined) return []
    const { left: Left, top: Top, width: Width, height: Height } = boxOf(shape)
    const place = { Left, Top, Width, Height, ZOrderPosition: position, Rotation: 0 }
    return { PPTShapeId: position + 1, PPTShapeType: mediaShapeType, ...place, ...shape, URL: shape.URL }
  })
}
