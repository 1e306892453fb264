import type { FromMacAddin } from '@/shared/addin-messages'
import { SlideStatus } from '@/shared/constants'
import { numberSlides, type AddinSlide, type MacPresentation, type MacSlide } from '@/shared/records/addin'
import type { Id } from '@/shared/records/id'
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { lumo } from '../lumo'
import { storePicture } from './image-uploader'
import { isLinked } from './link'
import { runMacro } from './power-point-script'
import { ShownFile } from './shown-file'
import { changeList, changePageSetup, findSlide, formatSlides, slidesNow } from './slide-list'
import { toWindows } from './to-windows'

/** The class gets the presentation together with the pictures that are stored by then. */
const creationDelay = 9000
const lastPictureDelay = 3000
/** After this long without an answer, the add-in is asked again. */
const answerTimeout = 30_000

/**
 * A presentation from the beginning of its show until the next show begins. It keeps the store's list of slides equal to
 * PowerPoint's, and has each slide exported and stored.
 *
 * The add-in is asked one question at a time: about the next missing picture or, after an edit, about one slide after the
 * other and then about their order. It names slides by position, so pictures count only while the order is known.
 */
export class ShownPresentation {
  /** All that it has exported, also what a later picture has replaced. */
  readonly pictures: Set<string>
  /** Its list after its end. Until then it is in the store. */
  private slides: AddinSlide[] = []
  private readonly deck: string
  private hasEnded = false
  /** Waits for its answer. */
  private question: { macro: string; number?: number } | undefined
  private reportTimer: NodeJS.Timeout | undefined
  private readonly file = new ShownFile()

  /** `before` is its last show. */
  constructor({ title, width, height, slides }: MacPresentation, before?: ShownPresentation) {
    const pictures = slides.flatMap(({ coverLocalPath }) => coverLocalPath || [])
    this.pictures = new Set(pictures)
    this.deck = before?.deck ?? randomUUID()
    lumo.store.dispatch('setAddin', {
      pageSetup: { title, width, height, count: slides.length, pictures },
      slides: formatSlides(slides, this.deck, before?.slides ?? []),
      operations: {},
    })
    void this.followName()
    const exported = slides.find(({ coverLocalPath }) => coverLocalPath)
    if (exported && lumo.store.state.lesson?.presentation) {
      const { pptSlideId = slides.indexOf(exported) + 1, coverLocalPath } = exported
      toWindows({ op: 'switchpresentation', pptSlideId, coverLocalPath: coverLocalPath!, title })
      this.reportChanges()
      this.reportLater('presentationupdated', 5000)
    } else {
      this.reportLater('presentationcreated', creationDelay)
    }
    // PowerPoint is still busy with a problem on the first slide.
    this.updateNextSlide(slides[0]?.problem ? 1000 : 0)
  }

  /** Others have slides with the same ids, but not the same pictures. */
  isSame({ slides }: MacPresentation): boolean {
    return slides.some(({ coverLocalPath }) => this.pictures.has(coverLocalPath ?? ''))
  }

  end(): void {
    this.slides = slidesNow()
    this.hasEnded = true
  }

  private get isOver(): boolean {
    return this.hasEnded || !isLinked() || !lumo.store.state.lesson
  }

  private reportLater(op: 'presentationcreated' | 'presentationupdated', delay: number) {
    return setTimeout(() => this.isOver || toWindows({ op }), delay)
  }

  // ── Questions

  /**
   * Asks until there is an answer or another question. The add-in answers for the active presentation, so it is asked only
   * while that is this one.
   */
  private async ask(macro: string, number?: number, delay = 0): Promise<void> {
    const question = (this.question = { macro, number })
    const isOpen = () => this.question === question && !this.isOver
    await sleep(delay)
    if (isOpen()) await runMacro(macro, number === undefined ? undefined : [number], await this.file.name())
    await sleep(answerTimeout)
    if (!isOpen()) return
    void this.followName()
    // There is no such slide if the last edit was in another presentation, whose number of slides we have.
    if (macro === 'CheckSlideChange') void this.ask('GetCurrPresSlides')
    else void this.ask(macro, number)
  }

  private isAsked(macro: string, number?: number): boolean {
    return this.question?.macro === macro && this.question.number === number
  }

  private get isOrderKnown(): boolean {
    return !this.question || this.question.macro === 'UpdateSlide'
  }

  private async followName(): Promise<void> {
    const path = await this.file.followName()
    // Those that were never saved all have the same few names.
    if (path.includes('/') && !this.isOver) changePageSetup({ path })
  }

  // ── Pictures

  /** Asks for the first missing picture, so that one is exported while the others are stored. */
  private updateNextSlide(delay?: number): void {
    const next = slidesNow().findIndex(
      ({ coverLocalPath, status }) => !coverLocalPath && status === SlideStatus.INIT,
    )
    if (next < 0) this.question = undefined
    else void this.ask('UpdateSlide', next + 1, delay)
  }

  checkCurrSlideCover(to: number): void {
    const slide = slidesNow()[to - 1]
    if (!slide || slide.coverLocalPath || !this.isOrderKnown) return
    void this.ask('UpdateSlide', to)
    // The class is looking at it, and doesn't wait for all the others.
    this.reportLater('presentationupdated', lastPictureDelay)
  }

  uploadSlideLocalImage({ slideindex, coverlocalpath }: FromMacAddin<'updateslide'>): void {
    if (coverlocalpath) this.pictures.add(coverlocalpath)
    const slide = slidesNow()[slideindex - 1]
    if (!slide || !this.isOrderKnown) return
    // Without a path the add-in could not export it.
    const status = coverlocalpath ? SlideStatus.INIT : SlideStatus.UPDATEPRESENTATION
    this.updateSlide({ pptSlideId: slide.pptSlideId, coverLocalPath: coverlocalpath, status })
    if (coverlocalpath) void this.uploadPicture(slide, coverlocalpath)
    if (this.isAsked('UpdateSlide', slideindex)) this.updateNextSlide()
  }

  private updateSlide(change: Partial<AddinSlide> & Pick<AddinSlide, 'pptSlideId'>): void {
    lumo.store.dispatch('changeAddinSlides', [{ ...change, deck: this.deck }])
  }

  private async uploadPicture({ pptSlideId, id, slideId }: AddinSlide, path: string): Promise<void> {
    const isCurrent = () => findSlide(slidesNow(), pptSlideId)?.coverLocalPath === path
    const image = await storePicture(path, String(id || slideId), isCurrent)
    if (!image) return
    const { key, qiniuDomain } = image
    this.updateSlide({ pptSlideId, key, cover: qiniuDomain + key, status: SlideStatus.UPLOADED })
    clearTimeout(this.reportTimer)
    this.reportTimer = this.reportLater('presentationupdated', lastPictureDelay)
  }

  // ── Edits

  /** The first sign of an edit. */
  startUpdateChanges(): void {
    void this.followName()
    void this.ask('CheckDeletedSlides', undefined, 1000)
  }

  checkSlides(): void {
    void this.ask('CheckSlideChange', 1)
  }

  setSlideChange({ type = '', slide, si }: FromMacAddin<'slidechange'>): void {
    const change = typeof slide === 'string' ? (JSON.parse(slide) as MacSlide) : slide
    const known = findSlide(slidesNow(), change?.pptSlideId ?? si)
    // To the add-in, one that was deleted while the client was closed is not new when it comes back.
    if (change && (!known || ['add', 'update'].includes(type))) changeList(this.deck, known, change, si)
    if (!this.isAsked('CheckSlideChange', si)) return
    const { count = 0 } = lumo.store.state.addin.pageSetup ?? {}
    if (si < count) return void this.ask('CheckSlideChange', si + 1)
    void this.ask('GetCurrPresSlides', undefined, this.reportChanges() ? 1000 : 0)
  }

  /** Has the lesson page pass the changes on to the service. Returns whether there are new slides. */
  private reportChanges(): boolean {
    const hasNew = slidesNow().some(({ id }) => !id)
    if (hasNew) toWindows({ op: 'presadd' })
    if (slidesNow().some(({ update }) => update)) toWindows({ op: 'presupdate' })
    return hasNew
  }

  /** Takes over the presentation's order, unless it has slides that are still to be reported. */
  sortSlides(ids: Id[]): void {
    const slides = ids.flatMap(id => findSlide(slidesNow(), id) ?? [])
    if (slides.length < ids.length) return
    lumo.store.dispatch('setAddin', { slides: numberSlides(slides), operations: {} })
    if (this.isAsked('GetCurrPresSlides')) this.updateNextSlide()
  }
}
