import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { LessonAllStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { createSharedComposable } from '@vueuse/core'
import { computed, watch } from 'vue'

/** A slide with its number from 1 and its id. */
export type SlidePosition = Pick<Slide, 'clickCount'> & { si: number; sid?: Id }

/**
 * Tells the class which slide is shown. A view of our own only sets `fullscreen` and `slideIndex`; the messages
 * follow from those. All callers in a lesson page share one instance.
 */
export const useSlideNavigation = createSharedComposable(() => {
  const { lessonId } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()

  // Until a newly opened document is created on the service, the lesson still names the previous one.
  const presentationId = computed(() =>
    state.visibleLesson ? state.presentation?.id : state.lesson?.presentation || state.presentation?.id,
  )
  /** The show that the class was last told of. */
  let announced: { presentation: Id; title: string } | undefined
  /** The show that has ended last. */
  let ended: typeof announced
  /** Cancels the next delayed "slidenav". */
  let cancelPending = () => {}
  /** Sends the repeat that is waiting, if there is one. */
  let sendRepeat: (() => void) | undefined

  function currentPosition(): SlidePosition | undefined {
    const slide = state.presentation?.slides[state.slideIndex]
    return slide && { si: state.slideIndex + 1, sid: slide.slideId || slide.id, clickCount: slide.clickCount }
  }

  /** Sends "slidenav" now, and again once the teacher has stayed on the slide for the configured time. */
  function slideNav({ si, sid, clickCount = 0 }: SlidePosition, step = 0): void {
    cancelPending()
    sendRepeat = undefined
    const presentation = presentationId.value
    if (!presentation || !sid) return
    const message = {
      op: 'slidenav',
      lessonid: lessonId.value,
      presentation,
      to: si,
      slideid: sid,
      step: step || firstStep(clickCount),
      total: clickCount,
    } as const
    dispatch('setSocketMsg', { ...message, im: true })
    const interval = Number(state.normalSet.SlideNavInterval ?? 2500) || 0
    sendRepeat = () => {
      sendRepeat = undefined
      dispatch('setSocketMsg', { ...message, im: false })
    }
    // Even a timer of 0 would keep the students waiting until the new slide is painted here.
    if (interval > 0) cancelPending = after(interval, sendRepeat)
    else sendRepeat()
    remember({ si, sid })
  }

  /** All build steps of the current slide are shown. A waiting repeat would take the class back to the first. */
  function slideBuilt(isRepeat = false): void {
    const position = currentPosition()
    const presentation = presentationId.value
    if (!presentation || !position?.sid) return
    cancelPending()
    sendRepeat = undefined
    const { si: to, sid: slideid, clickCount: total = 0 } = position
    const lessonid = lessonId.value
    const message = { op: 'slidenav', lessonid, presentation, to, slideid, step: -1, total } as const
    // The answer to this one also names the problems that were sent while the socket was down.
    if (isRepeat) dispatch('setSocketMsg', { ...message, im: true })
    dispatch('setSocketMsg', { ...message, im: false })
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
    ended = undefined
    announced = { presentation, title: state.presentation?.title || state.lesson?.title || '' }
    dispatch('setSocketMsg', {
      op: 'showpresentation',
      lessonid: lessonId.value,
      ...announced,
      slideindex: position.si,
      slideid: position.sid,
      step: firstStep(position.clickCount),
      total: position.clickCount ?? 0,
    })
    cancelPending()
    sendRepeat = undefined
    // A show that was started before its presentation was created may have built the slide by now.
    const isBuilt = () => Boolean(position.clickCount) && state.step === position.clickCount
    cancelPending = after(1000, () => slideNav(position, isBuilt() ? -1 : 0))
  }

  function finishShow(): void {
    // The last slide must not reach the class after the end of the show.
    cancelPending()
    sendRepeat?.()
    if (announced) dispatch('setSocketMsg', { op: 'showfinished', lessonid: lessonId.value, ...announced })
    ended = announced
    announced = undefined
    // Another document may be opening already.
    if (state.lessonStatus === LessonAllStatus.lessoning) dispatch('setLessonStatus', LessonAllStatus.exit)
  }

  watch(
    () => state.slideIndex,
    () => {
      const position = currentPosition()
      if (!position) return
      if (state.fullscreen) slideNav(position)
      // The add-in's reports name their presentation themselves.
      else if (!state.visibleAddin) remember(position)
    },
  )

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

  /** What was sent while the socket was down is lost. `classHas` is what the service reports after a reconnect. */
  function catchUp(classHas: { presentation?: Id; slideid?: Id }): void {
    // The class still sees a show that has ended here.
    if (ended && !state.fullscreen && classHas.slideid && sameId(classHas.presentation, ended.presentation))
      dispatch('setSocketMsg', { op: 'showfinished', lessonid: lessonId.value, ...ended })
    const position = currentPosition()
    const presentation = presentationId.value
    if (!state.visibleLesson || !presentation || !position) return
    dispatch('setSocketMsg', {
      op: 'presentationupdated',
      lessonid: lessonId.value,
      presentation,
      datacompleted: false,
      clone: false,
    })
    if (!state.fullscreen) return
    if (!classHas.slideid || !sameId(classHas.presentation, presentation)) showProsentation()
    else if (state.step === position.clickCount) slideBuilt(true)
    else slideNav(position)
  }

  return { slideNav, slideBuilt, showProsentation, catchUp }
})

const firstStep = (clickCount = 0) => (clickCount > 0 ? 0 : -1)
