import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useOwnConfirm, type DialogData } from '@/renderer/ui/use-lumo-confirm'
import { Roles } from '@/shared/constants'
import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import { useStore } from '@/store'
import { useIntervalFn, whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { scoreInterval } from '../answering/score-text'
import { studentAnswerMixin } from '../answering/student-answer-mixin'
import { isUploading, SendStatus } from '../picture/use-picture-upload'
import { createSubjectiveDraft, maxLength } from './subjective-draft'
import { useTeamAnswer } from './use-team-answer'

/** The state of the subjective problem's page: the draft, the team, sending, and the answer that was sent. */
export function useSubjectiveAnswer() {
  const { t } = useI18n()
  const { state } = useStore()
  const confirm = useOwnConfirm()
  const showFailure = useFailureToast()
  const { summary, problemID, oProblem, clock, area, submitAnswer, answerTime, useDraft } =
    studentAnswerMixin({
      canSubmitFn,
      onRefused: () => setSendStatus(SendStatus.empty),
      onOvertaken: dt => void askToReplace(dt),
    })
  const { groupid } = summary.value
  const group = problemID && groupid ? useTeamAnswer(problemID, groupid) : undefined
  const isGuestStudent = computed(() => state.role === Roles.AUDITORS)
  /** The student has reopened the team's answer. */
  const isEdit = ref(false)
  /** In hundredths; below 0 while the answer is not scored. */
  const getScore = ref(-1)
  const isReview = ref(false)

  const draft = useDraft(() => {
    const created = createSubjectiveDraft(problemID, state.user?.id)
    if (!state.student.observerMode) created.restore()
    return created
  })

  /** The submitted answer, while it shows in place of the input. */
  const result = computed(() => {
    const own = summary.value.isComplete
      ? (oProblem.value?.result as ShortAnswerResult | undefined)
      : undefined
    const ofTeam = group?.lastSubmitInfo.value?.result
    // Until the service has told the team's new state, its last answer is older than the student's own.
    if (summary.value.isComplete) return group?.hasAnswered.value ? (ofTeam ?? own) : own
    return isEdit.value ? undefined : ofTeam
  })
  const ispreview = computed(() => Boolean(summary.value.isComplete || result.value))

  const text = computed({
    get: () => draft.text,
    set(typed) {
      draft.text = typed.slice(0, maxLength)
      if (draft.sendStatus === SendStatus.closed) return
      draft.cacheResult()
      canSubmitFn()
    },
  })

  function setSendStatus(status: SendStatus): void {
    draft.sendStatus = state.lessonStatus ? SendStatus.closed : status
  }

  function canSubmitFn(): void {
    if (clock.isComplete || draft.sendStatus === SendStatus.sending) return
    setSendStatus(draft.text || draft.imageURL ? SendStatus.ready : SendStatus.empty)
  }

  async function getScoreFn(): Promise<void> {
    const known = oProblem.value?.getScore
    if (known) getScore.value = known
    if (known || !problemID) return
    const query = { problem_id: problemID, lesson_id: state.lesson?.lessonId }
    const { data } = await callService('GET', API.student.get_problem_answer, query)
    if (!data) return
    getScore.value = data.score
    isReview.value = data.isReview
  }

  /** Reopens the team's answer. A draft of the student's own goes first, or it could never be reached again. */
  function handleedit(): void {
    if (result.value && !draft.text && !draft.hasImage) {
      draft.fill(result.value)
      draft.isBorrowed = true
    }
    isEdit.value = true
    canSubmitFn()
  }

  const canSend = computed(
    () => draft.sendStatus === SendStatus.ready && !isUploading(draft) && !(group && isGuestStudent.value),
  )

  function sendSubjective(pressed: { dt?: number; replaces?: number } = {}): void {
    if (!canSend.value) return
    setSendStatus(SendStatus.sending)
    const pics = [{ pic: draft.imageURL, thumb: draft.imageThumbURL }]
    void submitAnswer({ content: draft.text.trim(), pics }, pressed)
  }

  /** The time may be over when the student confirms. What counts is when the button was pressed. */
  function askFirst(data: DialogData, pressed: { dt?: number; replaces?: number }): void {
    confirm({
      data: { ...data, showCancel: true, cancelText: t('common.cancel') },
      confirm: () => sendSubjective(pressed),
    })
  }

  async function askToReplace(dt: number): Promise<void> {
    const reply = await group?.getTeamResult()
    if (!reply?.ok) return void (reply && showFailure(reply))
    const [title, message] = [t('student.teamhasanswer'), t('student.teamanswercover')]
    const replaces = reply.data.lastResult?.submitTime
    askFirst({ title, message, confirmText: t('student.submit') }, { dt, replaces })
  }

  function handleSend(): void {
    if (!canSend.value) return
    if (!group?.noTeam.value && !group?.forceTempTeam.value) return sendSubjective()
    const [title, message] = [t('student.noteam'), t('student.tempteamtip')]
    askFirst({ title, message, confirmText: t('common.confirm') }, { dt: answerTime() })
  }

  if (draft.isBorrowed && !isUploading(draft)) draft.fill({})
  if (summary.value.isComplete) setSendStatus(SendStatus.closed)
  else setSendStatus(clock.isComplete ? SendStatus.sending : SendStatus.empty)
  canSubmitFn()
  void group?.getTeamInfo()
  useIntervalFn(() => summary.value.isComplete && void getScoreFn(), scoreInterval, {
    immediateCallback: true,
  })

  whenever(
    () => summary.value.isComplete,
    () => {
      setSendStatus(SendStatus.sent)
      void group?.getTeamInfo()
    },
  )
  whenever(
    () => state.lessonStatus,
    () => setSendStatus(SendStatus.closed),
  )

  return {
    summary,
    clock,
    area,
    draft,
    text,
    group,
    isGuestStudent,
    result,
    ispreview,
    getScore,
    isReview,
    totalScore: computed(() => oProblem.value?.score ?? 0),
    canSend,
    handleedit,
    handleSend,
  }
}
