import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { LessonAllStatus } from '@/shared/constants'
import { useStore } from '@/store'
import { createSharedComposable } from '@vueuse/core'
import { computed, watch } from 'vue'
import { useShowAnnouncer, type Show } from './show-announcer'
import { shownSlide } from './shown-slide'

/**
 * Announces what our own views show. They only set `fullscreen` and `slideIndex`. All callers in a lesson page share one
 * instance.
 */
export const useSlideNavigation = createSharedComposable(() => {
  const { state, dispatch } = useStore()
  const { announceShow, announceSlide, endShow } = useShowAnnouncer()

  const presentationId = computed(() => state.presentation?.id)
  const slideId = computed(() => shownSlide()?.slideId || shownSlide()?.id)

  /** The show on its slide's first step. */
  function currentShow(): Show | undefined {
    const { id: presentation, title } = state.presentation ?? {}
    if (!presentation) return undefined
    const total = shownSlide()?.clickCount ?? 0
    return {
      presentation,
      title: title || state.lesson?.title || '',
      slideindex: state.slideIndex + 1,
      slideid: slideId.value,
      step: total > 0 ? 0 : -1,
      total,
    }
  }

  function remember({ presentation, slideindex: si, slideid: sid }: Show): void {
    void changeLesson({ si, sid, presentation, ...(sid && { records: { [presentation]: { si, sid } } }) })
  }

  function showProsentation(): void {
    const show = currentShow()
    if (!show) return
    announceShow(show)
    remember(show)
  }

  // An edit can bring another slide to the same number. One that has just been created is announced with its show.
  watch([() => state.slideIndex, slideId], ([index, id], [indexBefore, idBefore]) => {
    const show = currentShow()
    // The add-in's reports name their presentation themselves.
    if (!show || !id || state.visibleAddin || (index === indexBefore && !idBefore)) return
    if (state.fullscreen) announceSlide(show)
    remember(show)
  })

  watch(
    () => state.fullscreen,
    isFull => {
      if (isFull) {
        showProsentation()
        return dispatch('setLessonStatus', LessonAllStatus.lessoning)
      }
      endShow()
      // Another document may be opening already.
      if (state.lessonStatus === LessonAllStatus.lessoning) dispatch('setLessonStatus', LessonAllStatus.exit)
    },
  )

  // The teacher went to full screen before the presentation was created.
  watch(presentationId, () => state.fullscreen && state.visibleLesson && showProsentation())

  // After the message about the slide itself, which names its first step.
  watch(
    () => state.fullscreen && state.step > 0 && state.step === shownSlide()?.clickCount && slideId.value,
    isBuilt => isBuilt && announceSlide({ ...currentShow()!, step: -1 }, false),
    { flush: 'post' },
  )

  return { showProsentation }
})
