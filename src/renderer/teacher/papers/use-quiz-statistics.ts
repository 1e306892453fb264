import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { serviceNow } from '@/renderer/common/service-time'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import type { QuizStatistics } from '@/shared/endpoints/papers'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { ref, shallowRef, watch } from 'vue'

/** Outlasts the page, so that reopening it cannot send a second request. */
let isCollecting = false

/** Follows a quiz until its final result is there. */
export function useQuizStatistics(quizId: string) {
  const { state } = useStore()
  const showFailure = useFailureToast()
  const isEnd = () => state.quizStatusMap[quizId]?.isEnd ?? false

  const statistics = shallowRef<QuizStatistics>()
  const collected = ref(isEnd())
  /** Seconds since it was published, and for how many it ran. */
  const elapsed = ref(0)
  const duration = ref(0)

  let isReading = false
  const poll = useIntervalFn(() => void (isReading || getPaperResult()), 3000)
  const clock = useIntervalFn(() => elapsed.value++, 1000, { immediate: !collected.value })

  async function getPaperResult(): Promise<void> {
    isReading = true
    const query = { quiz_id: quizId }
    // The next reading waits for this one, whose connection may have died.
    const { data } = await callService('GET', API.teacher.quiz_statistics, query, { timeout: 10_000 })
    isReading = false
    // A late reply from before the end must not replace the final result.
    if (!data || (statistics.value?.quizFinished && !data.quizFinished)) return

    const seconds = Math.floor((serviceNow() - data.publishTime) / 1000)
    if (Math.abs(elapsed.value - seconds) > 2) elapsed.value = seconds
    if (data.quizFinished) {
      collected.value = true
      duration.value = (data.quizDeadline - data.publishTime) / 1000
      poll.pause()
      clock.pause()
    }
    statistics.value = data
  }

  /** After a failure the teacher can confirm again. */
  async function collectQuiz(): Promise<void> {
    if (isCollecting || collected.value) return
    isCollecting = true
    const reply = await callService('POST', API.teacher.quiz_finish, { quizId })
    isCollecting = false
    if (!reply.ok) return showFailure(reply)
    if (!reply.data) return
    duration.value ||= 1
    finish()
  }

  function finish(): void {
    collected.value = true
    clock.pause()
    void getPaperResult()
  }

  watch(isEnd, ended => ended && finish())
  void getPaperResult()

  return { statistics, collected, elapsed, duration, getPaperResult, collectQuiz }
}
