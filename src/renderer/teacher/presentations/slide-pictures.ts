import { sleep } from '@/renderer/common/common-utils'
import { unsentSlides, updateSlides } from '@/renderer/features/slides/presentation-calls'
import { SlideStatus } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'

interface Options {
  presentation: Presentation
  /** Puts a drawn slide's picture into the storage, and its key into the slide. */
  store: (slide: Slide) => Promise<void>
  /** Aborts when the document is closed. After that, only slides that the class was shown are sent. */
  signal: AbortSignal
}

/** The lesson's documents, also closed ones as long as the class lacks slides that it was shown. */
const documents = new Set<SlidePictures>()

/** Before the lesson ends: resolves when the class has all slides that it was shown. */
export const deliverAllShown = (): Promise<unknown> =>
  Promise.all([...documents].map(document => document.deliverShown({ retryDelay: 500 })))

/** Hands the pictures of one document's slides to the service. */
export class SlidePictures {
  readonly shown = new Set<Slide>()
  private readonly uploads = new Map<Slide, Promise<boolean>>()
  private readonly lessonId = useStore().state.lesson?.lessonId

  constructor(private readonly options: Options) {
    documents.add(this)
    options.signal.addEventListener('abort', () => {
      void this.deliverShown().then(() => documents.delete(this))
    })
  }

  /** The class keeps the slides that it was shown, also if the teacher went on before they were sent. */
  async deliverShown({ retryDelay = 5000 } = {}): Promise<void> {
    const isMissing = ({ id, status }: Slide) =>
      id && (status === SlideStatus.HASIMAGE || status === SlideStatus.UPLOADED)
    while (this.isInLesson()) {
      const missing = [...this.shown].filter(isMissing)
      if (missing.length === 0) return
      if (!(await this.send(missing))) await sleep(retryDelay)
    }
  }

  private isInLesson = () => sameId(useStore().state.lesson?.lessonId, this.lessonId)

  /** Uploads those of the slides that are drawn, and hands them to the service in one update. */
  async send(slides: Slide[]): Promise<boolean> {
    const { presentation } = this.options
    const isUploaded = await this.upload(slides)
    if (!this.isInLesson()) return false
    const isSent = unsentSlides(presentation).length === 0 || (await updateSlides(presentation))
    return isUploaded && isSent
  }

  /** Returns false at the first failure. */
  async upload(slides: Slide[]): Promise<boolean> {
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
    const { presentation, store } = this.options
    try {
      await store(slide)
      slide.status = SlideStatus.UPLOADED
      return true
    } catch (error) {
      const number = presentation.slides.indexOf(slide) + 1
      console.error(`[presentation] slide ${number} was not uploaded:`, (error as Error).message)
      return false
    } finally {
      this.uploads.delete(slide)
    }
  }
}
