import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { announce, copyOfPresentation } from '@/renderer/features/slides/presentation-calls'
import { lastPlaceIn } from '@/renderer/features/slides/shown-slide'
import { LessonAllStatus } from '@/shared/constants'
import { useStore } from '@/store'
import { takeProjector } from '../../common/projector'
import { dpPresentationMixin } from '../dp-presentation-mixin'
import { title as exerciseTitle } from './exercise-presentation'

/** Puts aside what the class is shown when this is called, and brings its presentation back later. */
export function usePresentationSwap() {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const { dpPresentationAutoShouti, dpPresentationClearStatus } = dpPresentationMixin()
  const lastPresentation = {
    presentation: state.presentation,
    id: state.lesson?.presentation,
    title: state.lesson?.title,
  }

  /** The lesson's title without the exercise. A document that was chosen since has given it a new one. */
  function titleWithoutExercise(): string | undefined {
    const title = state.lesson?.title
    return title === exerciseTitle ? lastPresentation.title : title
  }

  /** Never resolves once the page is gone. */
  const sleep = (milliseconds: number) => new Promise<void>(resolve => after(milliseconds, resolve))

  function reset(): void {
    dispatch('setPresentation', null)
    dispatch('setSlideIndex', 0)
    dispatch('setSlide', null)
    dpPresentationClearStatus()
  }

  /** The waits give the views and the students' phones time to close what was showing. */
  async function resetPresentation(): Promise<void> {
    const slides = state.presentation?.slides
    const wasShowing = state.visibleAddin || state.visibleLesson
    await takeProjector('exercise', () => dispatch('setLessonStatus', LessonAllStatus.lessoning))
    const hasCollected = await dpPresentationAutoShouti(slides)
    await sleep(wasShowing ? 2000 : hasCollected ? 1000 : 0)
    reset()
  }

  /** Returns false if there was none, or a slide show has brought its own meanwhile. */
  async function restorePresentation(): Promise<boolean> {
    dispatch('setVisibleLesson', false)
    dispatch('setLessonStatus', LessonAllStatus.exit)
    reset()
    const { presentation, id } = lastPresentation
    const title = titleWithoutExercise()
    if (!id || !presentation?.slides.length) return changeLesson({ title }).then(() => false)
    const restored = { ...copyOfPresentation(presentation)!, id }
    const index = lastPlaceIn(restored)
    const slide = restored.slides[index]!
    await changeLesson({ title, presentation: id, si: index + 1, sid: slide.id || slide.slideId })
    if (state.presentation || !state.lesson) return false
    announce('presentationcreated', restored, false)
    dispatch('setSlideIndex', index)
    dispatch('setSlide', slide)
    return true
  }

  return { resetPresentation, restorePresentation, titleWithoutExercise }
}
