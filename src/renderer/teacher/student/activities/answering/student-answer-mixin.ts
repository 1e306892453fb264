import { serviceNow } from '@/renderer/common/service-time'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { AnswerRecord } from '@/shared/endpoints/problems'
import { CardType } from '@/shared/records/student'
import { useStore } from '@/store'
import { watchImmediate, whenever } from '@vueuse/core'
import { computed } from 'vue'
import { useStudentLesson } from '../../student-lesson'
import { useCard } from '../../use-card'
import { useLessonAnswers, type CreateDraft } from './lesson-answers'
import { SendStatus } from './submit-state'
import { useAnswerClock } from './use-answer-clock'

/** What the answering pages share: their card and problem, the clock, and sending. `hasAnswer` tells whether there is a draft. */
export function studentAnswerMixin(hasAnswer: () => boolean) {
  const { t } = useI18n()
  const toast = useToast()
  const { state } = useStore()
  const { problemMap, startTiming } = useStudentLesson()
  const answers = useLessonAnswers()
  const { card: summary } = useCard(CardType.PROBLEM)
  const { problemID, limit } = summary.value
  const oProblem = computed(() => problemMap.get(String(problemID))?.problem)
  const sent = computed(() => answers.answerTo(problemID))
  const isTaken = computed(() => Boolean(summary.value.isComplete))
  const isComplete = computed(() => isTaken.value || sent.value?.state === 'sending')
  const { clock, endTiming, answerTime } = useAnswerClock(
    problemID,
    limit,
    { isTaken, isComplete },
    reopen,
    askForTiming,
  )
  let msgid = 1

  function askForTiming(): void {
    if (problemID && oProblem.value && !isComplete.value) startTiming({ problemID, msgid: msgid++ })
  }

  /** What was refused can be sent again once it is changed, or if there is more time. */
  function reopen(): void {
    if (sent.value?.state === 'refused') answers.remove(sent.value)
  }

  watchImmediate([() => Boolean(oProblem.value), isComplete], askForTiming)
  whenever(() => state.lessonStatus, endTiming)
  // The time may have been extended or ended while the socket was closed.
  useLessonSession().onMessages({ hello: askForTiming })

  const sendStatus = computed((): SendStatus => {
    if (isTaken.value) return SendStatus.sent
    if (isComplete.value) return SendStatus.sending
    if (state.lessonStatus) return SendStatus.closed
    return hasAnswer() && sent.value?.state !== 'refused' ? SendStatus.ready : SendStatus.empty
  })

  /** An answer about which the student was asked first has the `dt` of its press. `picture` is one that is not uploaded yet. */
  function submitAnswer(result: AnswerRecord['result'], dt = answerTime(), picture?: File): void {
    const problemType = oProblem.value?.problemType
    if (!problemID || !problemType || sendStatus.value !== SendStatus.ready) return
    if (dt) return answers.submit({ problemId: problemID, problemType, dt, result }, picture)
    toast({ type: 'warning', message: t('student.timeoutnosubmit'), duration: 3000 })
    answers.refuse({ problemId: problemID, problemType, dt: serviceNow(), result })
  }

  return {
    summary,
    problemID,
    oProblem,
    clock,
    sent,
    sendStatus,
    reopen,
    submitAnswer,
    answerTime,
    /** The size of the content area, as the views take it. */
    area: computed(() => ({
      width: state.student.layoutSize.maxWidth,
      height: state.student.layoutSize.maxHeight,
    })),
    useDraft: <Draft>(create: CreateDraft<Draft>) => answers.draftOf(problemID, create),
  }
}
