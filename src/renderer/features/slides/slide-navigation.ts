import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { LessonAllStatus } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { createSharedComposable } from '@vueuse/core'
import { computed, watch } from 'vue'
import { useShowAnnouncer } from './show-announcer'
import { shownSlide } from './shown-slide'

/** A slide with its number from 1 and its id. */
type SlidePosition = Pick<Slide, 'clickCount'> & { si: number; sid?: Id }

/**
 * Tells the class which slide is shown. A view of our own only sets `fullscreen` and `slideIndex`; the messages
 * follow from those. All callers in a lesson page share one instance.
 */
export const useSlideNavigation = createSharedComposable(() => {
  const { send } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const { announceShow, announceSlide, endShow } = useShowAnnouncer(() => state.fullscreen)

  const presentationId = computed(() => state.presentation?.id)
  let cancelFirstSlide = () => {}

  function currentPosition(): SlidePosition | undefined {
    const slide = shownSlide()
    return slide && { si: state.slideIndex + 1, sid: slide.slideId || slide.id, clickCount: slide.clickCount }
  }

  function isBuilt(): boolean {
    const clickCount = currentPosition()?.clickCount
    return Boolean(clickCount) && state.step === clickCount
  }

  function slideNav({ si, sid, clickCount = 0 }: SlidePosition, step = 0): void {
    cancelFirstSlide()
    const presentation = presentationId.value
    if (!presentation || !sid) return
    const position = { to: si, slideid: sid, step: step || firstStep(clickCount), total: clickCount }
    announceSlide({ presentation, ...position, im: true }, true)
    remember({ si, sid })
  }

  /** All build steps of the current slide are shown. A waiting repeat would take the class back to the first. */
  function slideBuilt(): void {
    const position = currentPosition()
    const presentation = presentationId.value
    if (!presentation || !position?.sid) return
    cancelFirstSlide()
    const { si: to, sid: slideid, clickCount: total = 0 } = position
    announceSlide({ presentation, to, slideid, step: -1, total, im: false })
  }

  function remember({ si, sid }: SlidePosition): void {
    const presentation = presentationId.value
    const records = state.lesson?.records
    void changeLesson({
      si,
      sid,
      ...(presentation && { presentation }),
      ...(presentation && sid && { records: { ...records, [presentation]: { si, sid } } }),
    })
  }

  /** Announces the show, and a second later its slide. */
  function showProsentation(): void {
    const presentation = presentationId.value
    if (!presentation) return
    const position = currentPosition() ?? { si: state.lesson?.si || 1, sid: state.lesson?.sid }
    announceShow({
      presentation,
      title: state.presentation?.title || state.lesson?.title || '',
      slideindex: position.si,
      slideid: position.sid,
      step: firstStep(position.clickCount),
      total: position.clickCount ?? 0,
    })
    cancelFirstSlide()
    // A show that was started before its presentation was created may have built the slide by now.
    cancelFirstSlide = after(1000, () => slideNav(position, isBuilt() ? -1 : 0))
  }

  function finishShow(): void {
    cancelFirstSlide()
    const ended = endShow()
    if (ended) send('showfinished', ended)
    // Another document may be opening already.
    if (state.lessonStatus === LessonAllStatus.lessoning) dispatch('setLessonStatus', LessonAllStatus.exit)
  }

  // An edit can bring another slide to the same number. One that has just been created is announced with its show.
  watch([() => state.slideIndex, () => currentPosition()?.sid], ([index], [indexBefore, sidBefore]) => {
    const position = currentPosition()
    if (!position || (index === indexBefore && !sidBefore)) return
    if (state.fullscreen) slideNav(position)
    // The add-in's reports name their presentation themselves.
    else if (!state.visibleAddin) remember(position)
  })

  watch(
    () => state.fullscreen,
    isFull => {
      if (!isFull) return finishShow()
      showProsentation()
      dispatch('setLessonStatus', LessonAllStatus.lessoning)
    },
  )

  // The teacher went to full screen before the presentation was created.
  watch(presentationId, () => state.fullscreen && state.visibleLesson && showProsentation())

  // After the message about the slide itself, which names its first step.
  watch([() => state.slideIndex, () => state.step], () => state.fullscreen && isBuilt() && slideBuilt(), {
    flush: 'post',
  })

  return { showProsentation }
})

const firstStep = (clickCount = 0) => (clickCount > 0 ? 0 : -1)
