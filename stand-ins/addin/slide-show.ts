import type { ExePresentation } from '@/shared/addin-messages'
import type { Id } from '@/shared/records/id'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { deck } from './deck/deck'
import type { PipeClient } from './pipe-client'
import type { AddinState } from './state'
import { uploadDeck, type Access } from './upload'

const stepsOf = (slide: number) => deck.slides[slide - 1]!.pictures.length - 1

/** The slide show, and what the add-in tells the client about it. */
export class SlideShow {
  /** The deck as it was uploaded, and for which lesson. */
  private uploaded: { lessonid: Id; presentation: ExePresentation } | undefined
  private repeatTimer: NodeJS.Timeout | undefined

  constructor(
    private readonly state: AddinState,
    private readonly pipe: PipeClient,
    /** Where it leaves copies of the deck for the client. */
    private readonly folder: string,
    private readonly access: () => Access,
  ) {}

  /** The ids of the lesson, the presentation and the current slide, once they are known. */
  get position() {
    if (!this.uploaded || this.uploaded.lessonid !== this.state.lessonId) return undefined
    const { lessonid, presentation } = this.uploaded
    const { slide, step } = this.state
    const total = stepsOf(slide)
    const slideid = presentation.slides[slide - 1]!.id!
    return { lessonid, presentation: presentation.presentationId!, slideid, step: total ? step : -1, total }
  }

  /** Also announces a show that is running already, to a client that does not know of it. */
  begin(origin: { left?: number; top?: number }): void {
    this.state.show = { stage: 'begun', isBlack: false }
    if (this.state.lessonId) this.pipe.send({ op: 'beginslideshow', ...origin, sv: true })
  }

  /** The client is ready for the slides. They are uploaded once for each lesson, or on request. */
  async prepare({ again = false } = {}): Promise<void> {
    const { show, lessonId: lessonid } = this.state
    if (!lessonid) return
    const isNew = again || !this.position
    if (show) show.stage = 'uploading'
    if (isNew) this.uploaded = { lessonid, presentation: await uploadDeck(this.access()) }
    const { presentation } = this.uploaded!
    this.state.presentationId = String(presentation.presentationId)
    this.state.slideIds = presentation.slides.map(({ id }) => String(id))
    const op = isNew ? 'presentationcreated' : 'presentationupdated'
    this.pipe.send({ op, lessonid, presentation, datacompleted: true })
    if (!isNew) this.pipe.send({ op: 'showpresasync', presentation })
    if (show) show.stage = 'ready'
  }

  /** The deck has changed, so the next show uploads it again. */
  forgetUpload(): void {
    this.uploaded = undefined
  }

  /** Leaves the waiting room. */
  enter(): void {
    const { show, slide } = this.state
    if (!show || !this.position) return
    show.stage = 'running'
    this.pipe.send({
      op: 'showpresentation',
      ...this.position,
      title: deck.title,
      slideindex: slide,
      preslocalpath: this.saveCopy(),
    })
    this.goTo(slide, this.state.step)
  }

  /** The client uploads the copy and deletes it. It never looks inside, so the deck's JSON will do. */
  private saveCopy(): string {
    const path = join(this.folder, `${this.state.presentationId}.pptx`)
    writeFileSync(path, JSON.stringify(deck))
    return path
  }

  next(): void {
    const { show, slide, step } = this.state
    if (show?.isBlack) this.end()
    else if (step < stepsOf(slide)) this.goTo(slide, step + 1)
    else if (slide < deck.slides.length) this.goTo(slide + 1)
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
    else if (slide > 1) this.goTo(slide - 1, stepsOf(slide - 1))
  }

  /** Reports the slide at once, and again when the teacher has stayed on it for a while. */
  goTo(slide: number, step = 0): void {
    if (!deck.slides[slide - 1]) return
    const { show, settings } = Object.assign(this.state, { slide, step })
    if (show) show.isBlack = false
    clearTimeout(this.repeatTimer)
    if (show?.stage !== 'running' || !this.position) return
    const message = { op: 'slidenav', ...this.position, to: slide } as const
    this.pipe.send({ ...message, im: true })
    const interval = settings.slidenavinterval ?? 2500
    this.repeatTimer = setTimeout(() => this.pipe.send({ ...message, im: false }), interval)
  }

  end(): void {
    const { show, lessonId: lessonid } = this.state
    clearTimeout(this.repeatTimer)
    this.state.show = undefined
    if (show && lessonid)
      this.pipe.send({ op: 'showfinished', lessonid, presentation: this.position?.presentation ?? 0 })
  }
}
