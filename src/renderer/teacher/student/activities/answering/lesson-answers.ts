import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import type { AnswerRecord, ShortAnswerResult } from '@/shared/endpoints/problems'
import { sameId, type Id } from '@/shared/records/id'
import { CardType } from '@/shared/records/student'
import { useStore } from '@/store'
import { createEventHook, createInjectionState, useEventListener, whenever } from '@vueuse/core'
import { useStudentLesson } from '../../student-lesson'
import { answerPictures } from './answer-pictures'
import { AnswerCode, answerQueue, checkTeam, submit, type SentAnswer } from './answer-queue'

const retryDelay = 5000

export type CreateDraft<Draft> = (
  queued?: AnswerRecord['result'],
  picture?: Promise<File | undefined>,
) => Draft

function createLessonAnswers() {
  const { t, tFamily } = useI18n()
  const toast = useToast()
  const confirm = useOwnConfirm()
  const { after } = useTimers()
  const { state, dispatch } = useStore()
  const { problemMap, openCard } = useStudentLesson()
  const { lessonId, onMessages, whileInLesson, untilAnswered } = useLessonSession()

  const drafts = new Map<string, unknown>()
  const refusals = createEventHook<[record: SentAnswer, code: number]>()
  /** Answers whose first attempt has not ended. */
  const underWay = new Set<SentAnswer>()
  /** Queued answers whose refusal the student was told of. */
  const refused = new Map<Id, SentAnswer>()
  /** Answers from before a restart that the service did not take. There may be more time for them. */
  const notTaken = new Map<string, AnswerRecord['result']>()
  let isConnected = false
  let isResending = false
  let cancelRetry = () => {}

  const queue = () => answerQueue({ lessonId: lessonId.value, userId: state.user?.id ?? '' })
  const queuedAnswer = (problemId?: Id) =>
    queue()
      .waiting()
      .find(record => sameId(record.problemId, problemId))

  const isUnderWay = (problemId: Id) => [...underWay].some(record => sameId(record.problemId, problemId))
  /** Also one that waits for the student's decision. */
  const hasUnsent = () =>
    underWay.size > 0 ||
    queue()
      .waiting()
      .some(({ problemId }) => !refused.has(problemId) || overtakenAnswer(problemId))
  /** An answer that waits until the student has decided whether it replaces a team mate's. */
  function overtakenAnswer(problemId: Id): SentAnswer | undefined {
    const queued = queuedAnswer(problemId)
    if (!queued || isUnderWay(problemId)) return undefined
    const record = refused.get(queued.problemId)
    return record?.overtakenAt ? record : undefined
  }
  const reportUnsent = () => bridge.send('answers-unsent', hasUnsent())

  const cardOf = (problemId: Id) =>
    state.student.cards
      .filter(card => card.type === CardType.PROBLEM)
      .find(card => sameId(card.problemID, problemId))

  function markAnswered(problemId: Id, result: AnswerRecord['result']): void {
    const entry = problemMap.get(String(problemId))
    if (entry) entry.problem.result = result
    const card = cardOf(problemId)
    if (card) dispatch('student/updateCard', { key: card.key, changes: { isComplete: true } })
  }

  /** The service has an answer already: from another device, or from a request whose reply was lost. */
  async function showStoredAnswer(problemId: Id): Promise<void> {
    const reply = await untilAnswered(() =>
      callService('GET', API.student.get_problem_answer, { problem_id: problemId }),
    )
    if (reply.ok) markAnswered(problemId, reply.data?.result ?? [])
  }

  function tell(code: number, problemId: Id): void {
    // The question's own page asks what to do.
    if (code === AnswerCode.overtaken && cardOf(problemId)?.key === openCard.value?.key) return
    if (code === AnswerCode.accepted) toast({ type: 'success', message: t('student.sendsuccess') })
    else if (code === AnswerCode.alreadyAnswered)
      toast({ type: 'error', message: t('student.alreadyanswered') })
    else if (code === AnswerCode.overtaken) toast({ type: 'error', message: t('student.teamhasanswer') })
    else if (code === AnswerCode.failed)
      toast({ type: 'error', message: t('student.neterrorpush'), duration: 3000 })
    else if (code === AnswerCode.timeOver) tellNotCounted([problemId])
    else toast({ type: 'error', message: tFamily('code', code) || t('student.submitfailed', { code }) })
  }

  /** One message for all, because each replaces the one before. */
  function tellNotCounted(problemIds: Id[]): void {
    const number = problemIds.map(id => cardOf(id)?.pageIndex ?? '?').join(', ')
    toast({ type: 'error', message: t('student.notcounted', { number }), duration: 10_000 })
  }

  /**
   * One attempt to get a queued answer to the service. After the student has left, it would be sent in the name of whoever
   * has signed in since, and a refusal may mean another lesson.
   */
  async function attempt(record: SentAnswer): Promise<number> {
    const groupId = cardOf(record.problemId)?.groupid
    const obstacle =
      (record.hasFile && (await whileInLesson(queue().completePicture(record)))) ||
      (groupId && (await whileInLesson(checkTeam(record, groupId))))
    return obstacle || whileInLesson(submit(record))
  }

  /**
   * Sends an answer and tells the student how it went. It is in the queue before the first call is made, as is its picture
   * if that is not uploaded yet.
   */
  async function send(answer: SentAnswer, picture?: File): Promise<void> {
    const own = queue() // an expired sign-in clears the user before the call returns
    const record = { ...answer, hasFile: Boolean(picture) }
    own.saveAnswer(record, picture)
    underWay.add(record)
    reportUnsent()
    const code = await attempt(record)
    if (!underWay.delete(record)) return // sent without its picture instead
    tell(code, record.problemId)
    if (code === AnswerCode.failed) {
      refused.delete(record.problemId)
      retryLater()
    } else if (code === AnswerCode.accepted) {
      own.drop(record.problemId)
      markAnswered(record.problemId, record.result)
    } else {
      if (code === AnswerCode.alreadyAnswered) {
        own.drop(record.problemId)
        await showStoredAnswer(record.problemId)
      } else if (code === AnswerCode.overtaken) {
        refused.set(record.problemId, record)
      } else {
        own.takeBack(record)
      }
      void refusals.trigger(record, code)
    }
    reportUnsent()
  }

  function retryLater(): void {
    cancelRetry()
    cancelRetry = after(retryDelay, () => void resendQueued())
  }

  async function resendQueued(): Promise<void> {
    // Before the first hello, the window's token may still be another lesson's. The card of an answer has to be there.
    if (!isConnected || !state.student.isRendered) return
    if (isResending) return retryLater()
    isResending = true
    reportUnsent()
    const own = queue()
    const notCounted: Id[] = []
    for (const { problemId } of own.waiting()) {
      // The student may have changed or withdrawn it during the attempts before.
      const record = queuedAnswer(problemId)
      if (!record || isUnderWay(problemId)) continue
      const code = await own.resend(record, attempt)
      if (code === AnswerCode.timeOver) notCounted.push(problemId)
      settle(record, code)
    }
    if (notCounted.length > 0) tellNotCounted(notCounted)
    isResending = false
    reportUnsent()
  }

  function settle(record: SentAnswer, code: number): void {
    const { problemId, result } = record
    if (code === AnswerCode.failed) return retryLater()
    if (code === AnswerCode.alreadyAnswered) return void showStoredAnswer(problemId)
    if (refused.has(problemId) && code !== AnswerCode.accepted) return
    if (code !== AnswerCode.timeOver) tell(code, problemId)
    if (code === AnswerCode.accepted) return markAnswered(problemId, result)
    refused.set(problemId, record)
    notTaken.set(String(problemId), result)
    void refusals.trigger(record, code)
  }

  onMessages({
    hello() {
      isConnected = true
      void resendQueued()
    },
  })
  whenever(
    () => state.student.isRendered,
    () => void resendQueued(),
  )
  useEventListener(window, 'online', () => void resendQueued())

  return {
    send,
    /** An answer that did not arrive is still being sent. */
    isWaiting: (problemId: Id): boolean =>
      isUnderWay(problemId) || (!refused.has(problemId) && Boolean(queuedAnswer(problemId))),
    overtakenAnswer,
    withdraw(problemId: Id): void {
      queue().drop(problemId)
      reportUnsent()
    },
    /** The student has removed the picture of a submitted answer, which held it up. What is left counts from the press. */
    removePicture(problemId: Id): void {
      const record = queuedAnswer(problemId)
      if (!record?.hasFile) return
      answerPictures.remove(record.dt)
      queue().drop(problemId)
      for (const other of underWay) if (sameId(other.problemId, problemId)) underWay.delete(other)
      if ((record.result as ShortAnswerResult).content) return void send(record)
      reportUnsent()
      void refusals.trigger(record, AnswerCode.failed)
    },
    /** Leaving the lesson with an unsent answer asks first. */
    leaveAfterAsking(leave: () => void): void {
      if (!hasUnsent()) return leave()
      confirm({
        data: {
          title: t('student.tip'),
          message: t('student.leaveunsent'),
          confirmText: t('common.finishok'),
          cancelText: t('common.cancel'),
          showCancel: true,
        },
        confirm: leave,
      })
    },
    /** The service refused an answer, for instance because the time is over. */
    onRefused: refusals.on,

    /**
     * What the student has entered for a problem. It outlives the problem's page and any reconnect. After a restart
     * `create` gets the answer that was still to be sent, and its picture if that is not uploaded yet.
     */
    draftOf<Draft>(problemId: Id | undefined, create: CreateDraft<Draft>): Draft {
      const key = String(problemId)
      if (!drafts.has(key)) {
        const queued = queuedAnswer(problemId)
        const picture = queued?.hasFile ? answerPictures.read(queued.dt) : undefined
        drafts.set(key, create(queued?.result ?? notTaken.get(key), picture))
      }
      return drafts.get(key) as Draft
    },
  }
}

const [provide, inject] = createInjectionState(createLessonAnswers)

/** For the student's lesson page: keeps unsent answers, and sends failed ones again when the network is back. */
export const provideLessonAnswers = provide
export const useLessonAnswers = () => inject()!
