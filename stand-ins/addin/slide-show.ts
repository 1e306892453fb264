import type { ExePresentation } from '@/shared/addin-messages'
import type { Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { newSlide, stepsOf, type Deck, type DeckSlide } from './deck/deck'
import type { PipeClient } from './pipe-client'
import type { AddinState, OpenPresentation } from './state'
import { uploadDeck, uploadEdit, type Access } from './upload'

interface Entry {
  slide: DeckSlide
  /** Absent until it is uploaded. */
  record?: Slide
}

/** A presentation that is open, its slide show, and what the add-in tells the client about it. */
export class SlideShow {
  readonly state: OpenPresentation
  /** The deck as it was uploaded, and for which lesson. */
  private uploaded: { lessonid: Id; presentation: ExePresentation } | undefined
  private repeatTimer: NodeJS.Timeout | undefined

  constructor(
    readonly deck: Deck,
    private readonly program: Pick<AddinState, 'lessonId' | 'settings'>,
    private readonly pipe: PipeClient,
    /** Where it leaves copies of the deck for the client. */
    private readonly folder: string,
    private readonly access: () => Access,
  ) {
    const { title } = deck
    this.state = { title, steps: stepsOf(deck), slideIds: [], slide: 1, step: 0, display: 0 }
    Object.assign(this.state, { presentationId: undefined, show: undefined })
  }

  private stepsOf(slide: number): number {
    return stepsOf(this.deck)[slide - 1]!
  }

  /** The ids of the lesson, the presentation and the current slide, once they are known. */
  get position() {
    if (!this.uploaded || this.uploaded.lessonid !== this.program.lessonId) return undefined
    const { lessonid, presentation } = this.uploaded
    const { slide, step } = this.state
    const total = this.stepsOf(slide)
    const slideid = presentation.slides[slide - 1]!.id!
    return { lessonid, presentation: presentation.presentationId!, slideid, step: total ? step : -1, total }
  }

  /** Also announces a show that is running already, to a client that does not know of it. */
  begin(origin: { left?: number; top?: number }): void {
    this.state.show = { stage: 'begun', isBlack: false }
    if (this.program.lessonId) this.pipe.send({ op: 'beginslideshow', ...origin, sv: true })
  }

  /** The client is ready for the slides. They are uploaded once for each lesson, or on request. */
  async prepare({ again = false } = {}): Promise<void> {
    const { show } = this.state
    const { lessonId: lessonid } = this.program
    if (!lessonid) return
    const isNew = again || !this.position
    if (show) show.stage = 'uploading'
    if (isNew) this.uploaded = { lessonid, presentation: await uploadDeck(this.access(), this.deck) }
    const { presentation } = this.uploaded!
    this.keepIds()
    const op = isNew ? 'presentationcreated' : 'presentationupdated'
    this.pipe.send({ op, lessonid, presentation, datacompleted: true })
    if (!isNew) this.pipe.send({ op: 'showpresasync', presentation })
    if (show) show.stage = 'ready'
  }

  private keepIds(): void {
    const { presentationId, slides } = this.uploaded!.presentation
    this.state.presentationId = String(presentationId)
    this.state.slideIds = slides.map(({ id }) => String(id))
  }

  /** The deck has changed, so the next show uploads it again. */
  forgetUpload(): void {
    this.uploaded = undefined
    this.state.steps = stepsOf(this.deck)
  }

  insert(to: number, slide = newSlide(`第 ${this.deck.slides.length + 1} 张`)): Promise<void> {
    return this.edit(slides => slides.splice(to - 1, 0, { slide }))
  }

  delete(slide: number): Promise<void> {
    return this.edit(slides => slides.splice(slide - 1, 1))
  }

  move(from: number, to: number): Promise<void> {
    return this.edit(slides => slides.splice(to - 1, 0, ...slides.splice(from - 1, 1)))
  }

  /** The show stays on its slide, whose number may change, and goes on to the next one if that is deleted. */
  private async edit(change: (slides: Entry[]) => unknown): Promise<void> {
    const { deck, state, uploaded } = this
    const edited: Entry[] = deck.slides.map((slide, n) => ({
      slide,
      record: uploaded?.presentation.slides[n],
    }))
    const shown = edited[state.slide - 1]!
    change(edited)
    const number = edited.indexOf(shown) + 1
    deck.slides = edited.map(({ slide }) => slide)
    state.slide = number || Math.min(state.slide, edited.length)
    state.steps = stepsOf(deck)
    if (!uploaded) return
    const { lessonid, presentation } = uploaded
    presentation.slides = await uploadEdit(this.access(), presentation, edited)
    this.keepIds()
    this.pipe.send({ op: 'preschanged', lessonid, presentationid: presentation.presentationId! })
    if (!number) this.goTo(state.slide)
  }

  /** Leaves the waiting room. */
  enter(): void {
    const { show, slide } = this.state
    if (!show || !this.position) return
    show.stage = 'running'
    this.pipe.send({
      op: 'showpresentation',
      ...this.position,
      title: this.deck.title,
      slideindex: slide,
      preslocalpath: this.saveCopy(),
    })
    this.goTo(slide, this.state.step)
  }

  /** The client uploads the copy and deletes it. It never looks inside, so the deck's JSON will do. */
  private saveCopy(): string {
    const path = join(this.folder, `${this.state.presentationId}.pptx`)
    writeFileSync(path, JSON.stringify(this.deck))
    return path
  }

  next(): void {
    const { show, slide, step } = this.state
    if (show?.isBlack) this.end()
    else if (step < this.stepsOf(slide)) this.goTo(slide, step + 1)
    else if (slide < this.deck.slides.length) this.goTo(slide + 1)
    else if (show) {
      show.isBlack = true
      clearTimeout(this.repeatTimer)
      if (show.stage === 'running') this.pipe.send({ op: 'blackpage' })
    }
  }

  prev(): void {
    const { show, slide, step } = this.state
    if (show?.isBlack) this.goTo(slide, step)
    else if (step > 0) this.goTo(slide, step - 1)
    else if (slide > 1) this.goTo(slide - 1, this.stepsOf(slide - 1))
  }

  /** Reports the slide at once, and again when the teacher has stayed on it for a while. */
  goTo(slide: number, step = 0): void {
    if (!this.deck.slides[slide - 1]) return
    const { show } = Object.assign(this.state, { slide, step })
    if (show) show.isBlack = false
    clearTimeout(this.repeatTimer)
    if (show?.stage !== 'running' || !this.position) return
    const message = { op: 'slidenav', ...this.position, to: slide } as const
    this.pipe.send({ ...message, im: true })
    const interval = this.program.settings.slidenavinterval ?? 2500
    this.repeatTimer = setTimeout(() => this.pipe.send({ ...message, im: false }), interval)
  }

  end(): void {
    const { show } = this.state
    const { lessonId: lessonid } = this.program
    clearTimeout(this.repeatTimer)
    this.state.show = undefined
    if (show && lessonid)
      this.pipe.send({ op: 'showfinished', lessonid, presentation: this.position?.presentation ?? 0 })
  }
}
