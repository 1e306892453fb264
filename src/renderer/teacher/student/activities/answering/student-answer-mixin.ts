import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { AnswerRecord } from '@/shared/endpoints/problems'
import { sameId } from '@/shared/records/id'
import { CardType } from '@/shared/records/student'
import { useStore } from '@/store'
import { whenever } from '@vueuse/core'
import { computed, onMounted } from 'vue'
import { useStudentLesson } from '../../student-lesson'
import { useCard } from '../../use-card'
import { AnswerCode, type SentAnswer } from './answer-queue'
import { useLessonAnswers, type CreateDraft } from './lesson-answers'
import { useAnswerClock } from './use-answer-clock'

interface AnswerPage {
  /** Recomputes the send button's state from the answer. */
  canSubmitFn: () => void
  /** The answer was not taken: the time is over, or the service refused it. */
  onRefused: () => void
  /** A team mate has answered meanwhile. The student decides which answer counts. */
  onOvertaken?: (own: SentAnswer) => void
}

/** What the answering pages share: their card and problem, the clock, and sending. */
export function studentAnswerMixin({ canSubmitFn, onRefused, onOvertaken }: AnswerPage) {
  const { t } = useI18n()
  const toast = useToast()
  const { state } = useStore()
  const { problemMap, startTiming } = useStudentLesson()
  const answers = useLessonAnswers()
  const { card: summary } = useCard(CardType.PROBLEM)
  const { problemID, limit } = summary.value
  const oProblem = computed(() => problemMap.get(String(problemID))?.problem)
  const { clock, endTiming, answerTime } = useAnswerClock(problemID, limit, canSubmitFn, askForTiming)
  let msgid = 1

  function askForTiming(): void {
    if (problemID && oProblem.value && !clock.isComplete) startTiming({ problemID, msgid: msgid++ })
  }

  function complete(): void {
    // The time may run out while the answer is under way.
    Object.assign(clock, { isComplete: true, isTaken: Boolean(summary.value.isComplete), timeOver: false })
    endTiming()
  }

  whenever(() => summary.value.isComplete, complete, { immediate: true })
  if (problemID && answers.isWaiting(problemID)) complete()
  whenever(() => Boolean(oProblem.value), askForTiming, { immediate: true })
  whenever(() => state.lessonStatus, endTiming)
  // The time may have been extended or ended while the socket was closed.
  useLessonSession().onMessages({ hello: askForTiming })

  answers.onRefused((record, code) => {
    if (!sameId(record.problemId, problemID) || summary.value.isComplete) return
    clock.isComplete = false
    askForTiming()
    if (code === AnswerCode.overtaken) onOvertaken?.(record)
    else onRefused()
  })
  // The student may have looked at another card when that happened.
  onMounted(() => {
    const record = problemID && !summary.value.isComplete && answers.overtakenAnswer(problemID)
    if (record) onOvertaken?.(record)
  })

  /**
   * Sends the page's answer. When the service takes it, now or later from the queue, the card is complete. An answer
   * about which the student was asked first has the `dt` of its press. `picture` is one that is not uploaded yet.
   */
  async function submitAnswer(
    result: AnswerRecord['result'],
    dt = answerTime(),
    picture?: File,
  ): Promise<void> {
    const problemType = oProblem.value?.problemType
    if (!problemID || !problemType) return onRefused()
    if (!dt) {
      toast({ type: 'warning', message: t('student.timeoutnosubmit'), duration: 3000 })
      return onRefused()
    }
    complete()
    await answers.send({ problemId: problemID, problemType, dt, result }, picture)
  }

  /** Sends an overtaken answer after all. */
  function replaceTeamAnswer(own: SentAnswer): void {
    complete()
    void answers.send({ ...own, replaces: own.overtakenAt, overtakenAt: undefined })
  }

  return {
    summary,
    problemID,
    oProblem,
    clock,
    submitAnswer,
    replaceTeamAnswer,
    withdraw: answers.withdraw,
    removePicture: answers.removePicture,
    answerTime,
    /** The size of the content area, as the views take it. */
    area: computed(() => ({
      width: state.student.layoutSize.maxWidth,
      height: state.student.layoutSize.maxHeight,
    })),
    useDraft: <Draft>(create: CreateDraft<Draft>) => answers.draftOf(problemID, create),
  }
}
