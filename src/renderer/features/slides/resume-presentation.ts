import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { sameId, type Id } from '@/shared/records/id'
import type { Lesson } from '@/shared/records/lesson'
import type { Presentation } from '@/shared/records/presentation'
import { ServiceSlides } from './service-slides'

/**
 * A deck that was taught in this lesson before a restart goes on with its presentation: its slides get their ids, and
 * the service gets what was edited in the deck since. All pictures are uploaded again, as some may be missing or old.
 * `ownIds` are the deck's ids of its slides. Resolves to false if the service can't be reached.
 */
export async function resumePresentation(
  presentation: Presentation,
  ownIds: readonly (Id | undefined)[],
  { presentation: id, slideIds }: NonNullable<Lesson['decks']>[string],
): Promise<boolean> {
  const reply = await callService('GET', API.teacher.get_presentation, { presentation_id: id })
  if (!reply.ok) return reply.isFinal
  const { slides } = reply.data
  presentation.slides.forEach((slide, n) => {
    const before = slides.find(one => sameId(one.id, slideIds[ownIds[n] ?? '']))
    if (!before) return
    slide.id = slide.slideId = before.id
    if (slide.problem) slide.problem.problemId = before.id
  })
  if (!presentation.slides.some(slide => slide.id)) return true
  presentation.id = id
  return new ServiceSlides(slides).follow(presentation)
}
