import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useEchoedClose } from '@/renderer/features/lesson/use-go-back'
import { useCloseWithSlide } from '@/renderer/features/problems/use-close-with-slide'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { computed, onUnmounted, watch } from 'vue'

/** Tells the class that a result is on the screen and when it closes, and leaves the page when it is over. */
export function useResultSharing(problemid: string) {
  const { state, dispatch } = useStore()
  const { lessonId, checkin, onMessages, untilAnswered, send } = useLessonSession()
  const showAnswer = computed(
    () => state.currentProblemShowResult ?? Boolean(state.normalSet.problem_show_answer),
  )
  const about = () => ({ lessonid: lessonId.value, problemid })
  let isClosing = false
  /** The service has passed the announcement on. */
  let isAnnounced = false

  async function announce(): Promise<void> {
    const reply = await untilAnswered(() =>
      isClosing ? new Promise<never>(() => {}) : callService('GET', API.index.user_config, {}),
    )
    // The echo of a late announcement would open the page again.
    if (!reply.ok || isClosing || isAnnounced) return
    const problem_show_answer = Boolean(reply.data.problem_show_answer)
    dispatch('setNormalSet', { problem_show_answer })
    const showresult = state.currentProblemShowResult ?? problem_show_answer
    send('postproblemresult', { ...about(), showresult })
  }

  function announceClose(): void {
    isClosing = true
    send('closeproblemresult', { ...about(), showresult: showAnswer.value })
  }
  const { close: handleClosed, goBack } = useEchoedClose(announceClose)

  const { isOutdated } = useCloseWithSlide(problemid, goBack)
  // Only after a reload does a page exist before the check-in.
  if (!checkin.lessonToken) goBack()
  else if (!isOutdated) void announce()

  onMessages({
    postproblemresult({ problemid: shown }) {
      if (sameId(shown, problemid)) isAnnounced = true
    },
    // While the socket was closed, the class could not be told.
    hello: () => (isAnnounced ? undefined : announce()),
    closeproblemresult({ problemid: closed = problemid }) {
      if (sameId(closed, problemid)) goBack()
    },
  })
  watch(
    () => state.fullscreen,
    isOn => isOn || goBack(),
  )
  onUnmounted(() => {
    announceClose()
    // If the echo is lost, the next result must not start with its answer revealed.
    dispatch('setCurrentProblemShowResult', null)
  })

  return { showAnswer, handleClosed }
}
