/**
 * What becomes of a student's answers. Each has one state (`sent-answers.ts`), from which all that its page shows follows:
 *
 *     submitted ──> sending ──────────> the service has one: the card is complete
 *                    │ ^   └──────────> refused: submitted again, or changed
 *                    v │ replace it
 *                   overtaken ────────> withdrawn
 */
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
import { createInjectionState, watchImmediate, whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useStudentLesson } from '../../student-lesson'
import { AnswerCode, checkTeam, submit, uploadedResult } from './answer-calls'
import { answerPictures } from './answer-pictures'
import { useSentAnswers, type SentAnswer } from './sent-answers'

const retryDelay = 5000
const notCountedDuration = 10_000

export type CreateDraft<Draft> = (sent?: AnswerRecord['result'], picture?: Promise<File | undefined>) => Draft

function createLessonAnswers() {
  const { t, tFamily } = useI18n()
  const toast = useToast()
  const confirm = useOwnConfirm()
  const { after } = useTimers()
  const { state, dispatch } = useStore()
  const { problemMap, openCard } = useStudentLesson()
  const { lessonId, onMessages, whileInLesson, untilAnswered } = useLessonSession()
  const owner = () => ({ lessonId: lessonId.value, userId: state.user?.id ?? '' })
  const { own, answerTo, add, has, remove } = useSentAnswers(owner)
  const drafts = new Map<string, unknown>()

  const cardOf = (problemId: Id) =>
    state.student.cards
      .filter(card => card.type === CardType.PROBLEM)
      .find(card => sameId(card.problemID, problemId))

  /** The service has it, or another one from another device. */
  function complete(answer: SentAnswer, result = answer.result): void {
    const entry = problemMap.get(String(answer.problemId))
    if (entry) entry.problem.result = result
    const card = cardOf(answer.problemId)
    if (card) dispatch('student/updateCard', { key: card.key, changes: { isComplete: true } })
    remove(answer)
  }

  async function showStoredAnswer(answer: SentAnswer): Promise<void> {
    const query = { problem_id: answer.problemId }
    const reply = await untilAnswered(() => callService('GET', API.student.get_problem_answer, query))
    if (reply.ok) complete(answer, reply.data?.result ?? [])
    else remove(answer)
  }

  /** One message names all of them, because each replaces the one before. */
  const notCounted: Id[] = []
  function tellNotCounted(problemId: Id): void {
    notCounted.push(problemId)
    after(notCountedDuration, () => notCounted.shift())
    const number = notCounted.map(id => cardOf(id)?.pageIndex ?? '?').join(', ')
    toast({ type: 'error', message: t('student.notcounted', { number }), duration: notCountedDuration })
  }

  async function uploadPicture(answer: SentAnswer): Promise<number> {
    if (!answer.hasFile) return AnswerCode.accepted
    const result = await whileInLesson(uploadedResult(answer))
    if (!result) return AnswerCode.failed
    Object.assign(answer, { result, hasFile: false })
    answerPictures.remove(answer.dt)
    // The disk was full, and there is no text either.
    const isEmpty = !result.content && !result.pics[0]?.pic
    return isEmpty ? AnswerCode.timeOver : AnswerCode.accepted
  }

  /**
   * One attempt to get an answer to the service; undefined if the student has changed or withdrawn it meanwhile. After the
   * student has left, it would be sent in the name of whoever has signed in since.
   */
  async function attempt(answer: SentAnswer): Promise<number | undefined> {
    const groupId = cardOf(answer.problemId)?.groupid
    let code: number = AnswerCode.accepted
    for (const step of [uploadPicture, (one: SentAnswer) => checkTeam(one, groupId), submit]) {
      if (!has(answer)) return undefined
      code ||= await whileInLesson(step(answer))
    }
    return has(answer) ? code : undefined
  }

  /** Sends an answer, as often as it takes, and tells the student how that went. */
  async function send(answer: SentAnswer): Promise<void> {
    answer.state = 'sending'
    const isFirst = answer.retry_times === 0
    const code = await attempt(answer)
    if (code === AnswerCode.failed) {
      if (isFirst) toast({ type: 'error', message: t('student.neterrorpush'), duration: 3000 })
      answer.retry_times++
      after(retryDelay, () => void send(answer))
    } else if (code === AnswerCode.accepted) {
      complete(answer)
      if (notCounted.length === 0) toast({ type: 'success', message: t('student.sendsuccess') })
    } else if (code === AnswerCode.alreadyAnswered) {
      // Or the reply to an earlier attempt was lost.
      if (isFirst) toast({ type: 'error', message: t('student.alreadyanswered') })
      await showStoredAnswer(answer)
    } else if (code === AnswerCode.overtaken) {
      answer.state = 'overtaken'
      // The question's own page asks what to do.
      if (cardOf(answer.problemId)?.key !== openCard.value?.key)
        toast({ type: 'error', message: t('student.teamhasanswer') })
    } else if (code !== undefined) {
      answer.state = 'refused'
      if (code === AnswerCode.timeOver) tellNotCounted(answer.problemId)
      else toast({ type: 'error', message: tFamily('code', code) || t('student.submitfailed', { code }) })
    }
  }

  // Before the first hello, the window's token may still be another lesson's. The card of an answer has to be there.
  const isConnected = ref(false)
  onMessages({ hello: () => void (isConnected.value = true) })
  const isReady = () => isConnected.value && state.student.isRendered
  whenever(isReady, () => own.value.forEach(answer => void send(answer)), { once: true })

  const hasUnsent = computed(() => own.value.some(answer => answer.state !== 'refused'))
  watchImmediate(hasUnsent, areUnsent => bridge.send('answers-unsent', areUnsent))

  return {
    answerTo,
    remove,
    /** It is stored before the first call is made, as is its picture if that is not uploaded yet. */
    submit(answer: AnswerRecord, picture?: File): void {
      if (picture) answerPictures.add(answer.dt, picture)
      const hasFile = Boolean(picture)
      void send(add({ ...answer, ...owner(), state: 'sending', retry_times: 0, hasFile }))
    },
    /** The time was over before the press. */
    refuse: (answer: AnswerRecord): void =>
      void add({ ...answer, ...owner(), state: 'refused', retry_times: 0 }),
    /** The student has decided that an overtaken answer counts. */
    replaceTeamAnswer(answer: SentAnswer): void {
      answer.replaces = answer.overtakenAt
      void send(answer)
    },
    /** The student has removed the picture of a submitted answer, which held it up. What is left counts from the press. */
    removePicture(answer: SentAnswer): void {
      answerPictures.remove(answer.dt)
      const { content } = answer.result as ShortAnswerResult
      const result = { content, pics: [{ pic: '', thumb: '' }] }
      if (content) void send(add({ ...answer, result, hasFile: false }))
      else remove(answer)
    },
    /** Leaving the lesson with an unsent answer asks first. */
    leaveAfterAsking(leave: () => void): void {
      if (!hasUnsent.value) return leave()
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

    /**
     * What the student has entered for a problem. It outlives the problem's page and any reconnect. After a restart
     * `create` gets the answer that was submitted, and its picture if that is not uploaded yet.
     */
    draftOf<Draft>(problemId: Id | undefined, create: CreateDraft<Draft>): Draft {
      const key = String(problemId)
      if (!drafts.has(key)) {
        const sent = answerTo(problemId)
        drafts.set(key, create(sent?.result, sent?.hasFile ? answerPictures.read(sent.dt) : undefined))
      }
      return drafts.get(key) as Draft
    },
  }
}

const [provide, inject] = createInjectionState(createLessonAnswers)

/** For the student's lesson page: keeps what is entered, and sends what is submitted. */
export const provideLessonAnswers = provide
export const useLessonAnswers = () => inject()!
