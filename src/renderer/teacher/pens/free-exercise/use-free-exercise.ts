import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { openedProblem } from '@/renderer/features/problems/problem-calls'
import { announce, createPresentation } from '@/renderer/features/slides/presentation-calls'
import { MeetingMode } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { computed, onBeforeUnmount, ref } from 'vue'
import { dpPresentationMixin } from '../dp-presentation-mixin'
import {
  exerciseOf,
  exercisePresentation,
  presentationDataSlideIndex as slideIndex,
} from './exercise-presentation'
import { rememberView } from './remember-view'
import { usePresentationSwap } from './use-presentation-swap'

/** Runs one free exercise, for as long as its view is open. */
export function useFreeExercise() {
  const { state, dispatch } = useStore()
  const { onLeave } = useLessonSession()
  const { isInteractive } = useLessonView()
  const problems = dpPresentationMixin()
  const { resetPresentation, restorePresentation, titleWithoutExercise } = usePresentationSwap()
  const reopenView = rememberView()
  const lastLayout = state.meetingLayout
  const controller = new AbortController()
  const { signal } = controller
  const loadingStatus = ref(true)
  /** Set once the problem is published. */
  const problemId = ref<Id>()
  const problem = computed(() =>
    problemId.value ? problems.dpPresentationGetProblem({ problemId: problemId.value }) : undefined,
  )

  async function init(): Promise<void> {
    // After a crash it goes on with the exercise that was there.
    const interrupted = exerciseOf(state.freeExercise?.problemId)
    await resetPresentation()
    if (signal.aborted) return
    await dispatchShared('setFullscreen', true)
    if (isInteractive.value) dispatch('setMeetingLayout', MeetingMode.ACTIVE)

    const presentationData = interrupted ?? exercisePresentation()
    if (interrupted) announce('presentationcreated', interrupted, false)
    if (interrupted || (await createPresentation(presentationData, { signal }))) {
      const slide = presentationData.slides[slideIndex]!
      void changeLesson({ presentation: presentationData.id, title: presentationData.title, sid: slide.id })
      dispatch('setSlideIndex', slideIndex)
      dispatch('setSlide', slide)
      if (interrupted) follow(problemIdOf(slide)!)
      else await problemUnlock(slide.id!)
    }
    loadingStatus.value = false
  }

  async function problemUnlock(id: Id): Promise<void> {
    const body = { problemId: id, limit: -1, slideIndex, digitalPen: Boolean(state.lesson?.digitalPen) }
    const reply = await callService('POST', API.problem.unlock, body)
    if (!reply.ok) return console.error('problem.unlock:', reply.message)
    openedProblem({ prob: id, limit: -1 })
    follow(id)
    // Closed meanwhile: nobody else would collect it.
    if (signal.aborted) await shouti()
  }

  function follow(id: Id): void {
    problemId.value = id
    if (signal.aborted) return
    const flags = { isPublished: true, isFinished: false, isLimit: false }
    problems.dpPresentationSetProblem({ problem: problem.value! }, flags)
    problems.dpPresentationSetSocketMsgProblemInfo(problem.value)
  }

  async function shouti(): Promise<void> {
    if (problem.value && !problem.value.isFinished)
      await problems.dpPresentationShouti({ problem: problem.value, auto: signal.aborted })
  }

  /** The teacher ends the exercise, as opposed to another show taking its place. */
  async function handleClose(): Promise<void> {
    if (signal.aborted) return
    controller.abort()
    // A running exercise is in full screen until that is ended from outside, as when the projector is unplugged.
    const inWindow = !loadingStatus.value && !state.fullscreen
    void shouti()
    dispatch('setFullscreen', false)
    dispatch('setFreeExercise', null)
    if (isInteractive.value) dispatch('setMeetingLayout', lastLayout)
    if (await restorePresentation()) await reopenView({ inWindow })
    else bridge.send('toggle-full-screen', false)
  }

  async function collect(): Promise<void> {
    if (signal.aborted) return
    controller.abort()
    await shouti()
  }
  onLeave(collect)
  onBeforeUnmount(() => {
    if (signal.aborted) return
    // Another show has taken its place.
    void changeLesson({ title: titleWithoutExercise() })
    void collect()
  })
  void init()

  return { loadingStatus, problem, shouti, handleClose }
}
