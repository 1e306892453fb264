/*
 * Turns lesson messages into the loaded presentation, the show's position and the slide to
 * display. Messages set the position at once, while the presentation is fetched separately, so the
 * slide stays undefined until both are there. It has to be called inside a lesson, whose
 * connection delivers the messages.
 */
import { computed, ref, shallowRef } from 'vue'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation } from '@/shared/records/presentation'
import { useLesson } from '../lesson'
import { get } from '../service'

/** Follows the lesson's presentation and the slide that the class is shown. */
export function useShow() {
  const presentation = shallowRef<Presentation>()
  /** Undefined while no show runs. */
  const position = ref<{ si?: number; sid?: Id; step?: number }>()
  // The id last asked for, set before its response arrives, so that further messages about the
  // same presentation can be recognised.
  let wanted: Id | undefined
  let requests = 0

  async function load(id: Id | undefined): Promise<void> {
    if (!id) return
    wanted = id
    const request = ++requests
    const fetched = await get<Presentation>(`/api/v3/lesson/presentation/fetch?presentation_id=${id}`).catch(
      () => {},
    )
    // A slow response to an older request is dropped when a newer one has begun. A failed request
    // leaves the former presentation in place.
    if (fetched && request === requests) presentation.value = fetched
  }

  function show(id: Id | undefined, si?: number, sid?: Id, step?: number): void {
    position.value = si ? { si, sid, step } : undefined
    // Moving within the loaded presentation fetches nothing. If nothing has loaded yet, each
    // message tries again.
    if (!sameId(id, wanted) || !presentation.value) void load(id)
  }

  useLesson().onMessages({
    hello({ presentation: id, slideindex, slideid }) {
      wanted = undefined // it may have changed while the socket was down
      show(id, slideindex, slideid)
    },
    // A new presentation does not replace the one being shown.
    presentationcreated: ({ presentation: id }) => void (position.value || load(id)),
    presentationupdated: ({ presentation: id }) => void (sameId(id, wanted) && load(id)),
    showpresentation: ({ presentation: id, slideindex = 1, slideid }) => show(id, slideindex, slideid, 0),
    slidenav: ({ slide }) => slide && show(slide.pres, slide.si, slide.sid, slide.step),
    showfinished: () => (position.value = undefined),
    lessonfinished: () => (position.value = presentation.value = undefined),
  })

  const slide = computed(() => {
    const { si = 0, sid } = position.value ?? {}
    const slides = presentation.value?.slides
    // The slide's id wins over its number, which counts from 1: without an id, si 3 reads
    // slides[2].
    return sid ? slides?.find(({ id }) => sameId(id, sid)) : slides?.[si - 1]
  })

  return { presentation, position, slide }
}
