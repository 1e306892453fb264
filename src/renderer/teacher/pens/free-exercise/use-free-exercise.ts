import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { announce, createPresentation } from '@/renderer/features/slides/presentation-calls'
import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { computed, effectScope, onBeforeUnmount, onScopeDispose, ref, watch } from 'vue'
import { useRouter, type RouteLocation } from 'vue-router'
import { useAddinMessages } from '../../common/addin/use-addin-messages'
import { dpPresentationMixin } from '../dp-presentation-mixin'
import {
  exerciseOf,
  exercisePresentation,
  presentationDataSlideIndex as slideIndex,
} from './exercise-presentation'
import { rememberView } from './remember-view'
import { usePresentationSwap } from './use-presentation-swap'

const pageName = 'free-exercises-digital-pen'

/** A running exercise that another page covers, and what it has put aside. */
let covered:
  | {
      presentationId: Id | undefined
      swap: ReturnType<typeof usePresentationSwap>
      reopenView: ReturnType<typeof rememberView>
    }
  | undefined

/** Runs one free exercise, from the opening of its page until that is closed. */
export function useFreeExercise() {
  const { state, dispatch } = useStore()
  const { lessonId, onReady, onLeave } = useLessonSession()
  const router = useRouter()
  const problems = dpPresentationMixin()
  // Unless another show has taken its place meanwhile.
  const resumed = sameId(covered?.presentationId, state.presentation?.id) ? covered : undefined
  covered = undefined
  const swap = resumed?.swap ?? usePresentationSwap()
  const reopenView = resumed?.reopenView ?? rememberView()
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
    const interrupted = exerciseOf(String(router.currentRoute.value.query['problemId']))
    await swap.resetPresentation()
    if (signal.aborted) return
    dispatch('setVisibleLesson', true)
    await dispatchShared('setFullscreen', true)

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

  /** Resolves to whether the earlier presentation is back. Does nothing the second time. */
  async function endExercise(): Promise<boolean> {
    if (signal.aborted) return false
    controller.abort()
    void shouti()
    dispatch('setFullscreen', false)
    return swap.restorePresentation()
  }

  async function closePage(): Promise<boolean> {
    // Whoever leaves the lesson is on the way to another page.
    if (signal.aborted) return false
    const ended = endExercise()
    void router.replace({ name: 'teacher', query: { id: lessonId.value } })
    return ended
  }

  async function showLastView(ended: Promise<boolean>, options?: { inWindow: boolean }): Promise<void> {
    if (await ended) await reopenView(options)
    else bridge.send('toggle-full-screen', false)
  }

  /** The teacher ends the exercise, as opposed to another show taking its place. */
  async function handleClose(): Promise<void> {
    if (!signal.aborted) await showLastView(closePage())
  }

  const closeIfRunning = () => loadingStatus.value || closePage()
  watch(
    () => state.visibleLesson,
    isVisible => isVisible || closeIfRunning(),
  )
  useAddinMessages({ beginslideshow: closePage, slidenav: closeIfRunning })
  const collectOnLeave = () =>
    onLeave(async () => {
      controller.abort()
      await shouti()
    })
  collectOnLeave()

  function resume(): void {
    problemId.value = problemIdOf(state.presentation?.slides[slideIndex])
    problems.dpPresentationSetSocketMsgProblemInfo(problem.value)
    loadingStatus.value = false
  }

  /** Another page has opened over it, for example a post that the phone shows. The class goes on writing. */
  function goOnCovered(): void {
    const presentationId = state.presentation?.id
    covered = { presentationId, swap, reopenView }
    const cover = effectScope(true)
    const onRoute = ({ name, matched }: RouteLocation): void => {
      const isInLesson = matched.some(route => route.name === 'teacher')
      if (isInLesson && name !== 'teacher' && name !== pageName) return
      cover.stop()
      if (name === pageName) return
      covered = undefined
      const inWindow = !state.fullscreen
      if (isInLesson && sameId(presentationId, state.presentation?.id))
        void showLastView(endExercise(), { inWindow })
    }
    cover.run(() => {
      collectOnLeave()
      onScopeDispose(router.afterEach(onRoute))
    })
  }

  /** The same before the question is out. The show's end closes the other page too. */
  async function makeRoomFor(page: string): Promise<void> {
    await showLastView(endExercise())
    if (router.currentRoute.value.name === 'teacher') await router.push(page)
  }
  onBeforeUnmount(() => {
    const staysInLesson = router.currentRoute.value.matched.some(({ name }) => name === 'teacher')
    // A running exercise is in full screen until that is ended from outside, as when the projector is unplugged.
    if (staysInLesson && !loadingStatus.value && !state.fullscreen)
      void endExercise().then(isBack => (isBack ? reopenView({ inWindow: true }) : undefined))
    else if (staysInLesson && !signal.aborted && problem.value) return goOnCovered()
    else if (staysInLesson && !signal.aborted) void makeRoomFor(router.currentRoute.value.fullPath)
    controller.abort()
  })
  onReady(() => {
    if (resumed) return resume()
    if (!router.options.history.state.forward) return init()
    // Going back from the page that took its place must not start another exercise.
    controller.abort()
    void router.replace({ name: 'teacher', query: { id: lessonId.value } })
    return undefined
  })

  return { loadingStatus, problem, shouti, handleClose }
}
