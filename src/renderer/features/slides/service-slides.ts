import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { announce, changeSlides, fetchPresentation, type SlideChange } from './presentation-calls'
import { orderAfter, slideOperations } from './slide-operations'

/** What the service has of one presentation's slides, and the calls that change it. */
export class ServiceSlides {
  /** Their ids in the service's order. */
  private ids: Id[]
  /** A change has failed. The service may have made it all the same. */
  private isUnsure = false

  constructor(
    slides: readonly Slide[],
    private readonly signal?: AbortSignal,
  ) {
    this.ids = serverIds(slides)
  }

  /** Whether the service surely has these slides in this order. */
  isEqualTo(slides: readonly Slide[]): boolean {
    const isSame = ({ id }: Slide, position: number) => sameId(id, this.ids[position])
    return !this.isUnsure && slides.length === this.ids.length && slides.every(isSame)
  }

  async change(presentation: Presentation, ...changes: SlideChange[]): Promise<boolean> {
    const ok = await changeSlides(presentation, changes, { signal: this.signal })
    if (ok) this.ids = orderAfter(changes, this.ids)
    else this.isUnsure = true
    return ok
  }

  /** Adds, deletes and moves the service's slides until they are the presentation's. Slides that are new get their ids. */
  async follow(presentation: Presentation): Promise<boolean> {
    const { slides } = presentation
    const wasUnsure = this.isUnsure
    if (wasUnsure) {
      const stored = await fetchPresentation(presentation.id, { signal: this.signal })
      if (!stored) return false
      this.ids = serverIds(stored.slides)
      this.isUnsure = false
    }
    const operations = slideOperations(slides, this.ids)
    if (operations.length > 0 && !(await this.change(presentation, ...operations))) return false
    const data = serverIds(slides)
    const isInOrder = data.every((id, position) => sameId(id, this.ids[position]))
    if (!isInOrder) return this.change(presentation, { op: 'sequence', data })
    // A change whose reply was lost has not been announced to the class.
    if (wasUnsure && operations.length === 0) announce('presentationupdated', presentation, true)
    return true
  }
}

export const serverIds = (slides: readonly { id?: Id }[]): Id[] => slides.flatMap(({ id }) => id || [])
