import type { ToDocumentPage } from '@/shared/cloud-document'
import { SlideStatus } from '@/shared/constants'
import type { Slide } from '@/shared/records/presentation'

const batchSize = 10
/** If no picture has come for this time, one is asked for again. */
const pictureTimeout = 60_000
/** Without the first one the class has no presentation. */
const firstPictureTimeout = 20_000

/** Has the document's page upload the slides' pictures. It does so in turn, and tells nothing of a batch that fails. */
export class PictureRequests {
  private readonly askedAt = new WeakMap<Slide, number>()
  /** When the newest of the pictures that have come was asked for. */
  private answeredUntil = 0
  private repeatTimer?: ReturnType<typeof setTimeout>

  constructor(
    private readonly slides: () => Slide[],
    private readonly post: (message: ToDocumentPage) => void,
  ) {}

  askForFirst(): void {
    this.post({ op: 'uploadfirstslides', slides: this.slides().slice(0, 1) })
    this.repeatTimer = setTimeout(() => this.askForFirst(), firstPictureTimeout)
  }

  /** Returns whether there was something to ask for. */
  askForMore(): boolean {
    const wanted = this.missing().filter(slide => this.timeOf(slide) < this.answeredUntil)
    if (wanted.length > 0) this.askFor(wanted.slice(0, batchSize))
    this.askAgainLater()
    return wanted.length > 0
  }

  askFor(slides: Slide[]): void {
    const now = performance.now()
    for (const slide of slides) this.askedAt.set(slide, now)
    this.post({ op: 'uploadslides', slides })
  }

  /** Whatever was asked for before this picture, and has not come, is lost. */
  hasCome(slide: Slide): void {
    this.answeredUntil = Math.max(this.answeredUntil, this.timeOf(slide))
  }

  stop(): void {
    clearTimeout(this.repeatTimer)
  }

  /** Silence can also mean a slow line, which further batches would only make slower. So this asks for a single picture. */
  private askAgainLater(): void {
    this.stop()
    this.repeatTimer = setTimeout(() => {
      const [slide] = this.missing()
      if (!slide) return
      this.askFor([slide])
      this.askAgainLater()
    }, pictureTimeout)
  }

  /** Those first that were asked for longest ago or never. */
  private missing(): Slide[] {
    return this.slides()
      .filter(({ status }) => status === SlideStatus.PARSED)
      .toSorted((one, other) => this.timeOf(one) - this.timeOf(other))
  }

  private timeOf(slide: Slide): number {
    return this.askedAt.get(slide) ?? -1
  }
}
