import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { Roles } from '@/shared/constants'
import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import { useStore } from '@/store'
import { useIntervalFn, whenever } from '@vueuse/core'
import { computed, onMounted, ref, watch, watchEffect } from 'vue'
import { useLessonAnswers } from '../answering/lesson-answers'
import { scoreInterval } from '../answering/score-text'
import type { SentAnswer } from '../answering/sent-answers'
import { studentAnswerMixin } from '../answering/student-answer-mixin'
import { SendStatus } from '../answering/submit-state'
import { isUploading, pictureFile, usePictureUpload } from '../picture/use-picture-upload'
import { createSubjectiveDraft, maxLength } from './subjective-draft'
import { useTeamAnswer } from './use-team-answer'

/** The state of the subjective problem's page: the draft, the team, sending, and the answer that was sent. */
export function useSubjectiveAnswer() {
  const { t } = useI18n()
  const { state } = useStore()
  const confirm = useOwnConfirm()
  const answers = useLessonAnswers()
  const { summary, problemID, oProblem, clock, area, sent, sendStatus, reopen, ...page } = studentAnswerMixin(
    () => Boolean(draft.text || draft.hasImage),
  )
  const { groupid } = summary.value
  const group = problemID && groupid ? useTeamAnswer(problemID, groupid) : undefined
  const isGuestStudent = computed(() => state.role === Roles.AUDITORS)
  /** The student has reopened the team's answer. */
  const isEdit = ref(false)
  /** In hundredths; below 0 while the answer is not scored. */
  const getScore = ref(-1)
  const isReview = ref(false)

  const { attach } = usePictureUpload(() => draft)
  const draft = page.useDraft((submitted, picture) => {
    const created = createSubjectiveDraft(problemID, state.user?.id)
    // The saved copy may be another student's by now.
    if (submitted) created.fill(submitted as ShortAnswerResult)
    else if (!state.student.observerMode) created.restore()
    void picture?.then(file => file && attach(created, file))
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
      if (sendStatus.value === SendStatus.closed) return
      draft.cacheResult()
      reopen()
    },
  })

  watchEffect(() => (draft.sendStatus = sendStatus.value))
  watch(
    () => draft.hasImage,
    hasImage => {
      if (!hasImage && sent.value?.state === 'sending') answers.removePicture(sent.value)
      reopen()
    },
  )
  // The picture is uploaded with the answer, also after the draft has given up.
  whenever(
    () => sent.value?.state === 'sending' && !sent.value.hasFile && sent.value.result,
    result => draft.fill(result as ShortAnswerResult),
    { immediate: true },
  )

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
  }

  const canSend = computed(() => sendStatus.value === SendStatus.ready && !(group && isGuestStudent.value))

  /** `dt` is when the answer was given. The time may be over by now. */
  function sendSubjective(dt?: number): void {
    if (!canSend.value) return
    draft.isBorrowed = false
    const pics = [{ pic: draft.imageURL, thumb: draft.imageThumbURL }]
    page.submitAnswer({ content: draft.text.trim(), pics }, dt, pictureFile(draft))
  }

  function askToReplace(own: SentAnswer): void {
    confirm({
      data: {
        title: t('student.teamhasanswer'),
        message: t('student.teamanswercover'),
        confirmText: t('student.submit'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm: () => answers.replaceTeamAnswer(own),
      cancel: () => answers.remove(own),
    })
  }
  // The student may have looked at another card when that happened.
  onMounted(() =>
    whenever(
      () => sent.value?.state === 'overtaken',
      () => askToReplace(sent.value!),
      { immediate: true },
    ),
  )

  function handleSend(): void {
    if (!canSend.value) return
    const pressedAt = page.answerTime()
    if (!group?.noTeam.value && !group?.forceTempTeam.value) return sendSubjective(pressedAt)
    confirm({
      data: {
        title: t('student.noteam'),
        message: t('student.tempteamtip'),
        confirmText: t('common.confirm'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm: () => sendSubjective(pressedAt),
    })
  }

  if (draft.isBorrowed && !isUploading(draft)) draft.fill({})
  /** Somebody else of the team may replace the answer. */
  function refresh(): void {
    void getScoreFn()
    void group?.getTeamInfo()
  }
  // Not while the student writes: the team's answer would take the place of the input.
  useIntervalFn(() => summary.value.isComplete && refresh(), scoreInterval)
  if (summary.value.isComplete) refresh()
  else void group?.getTeamInfo()
  whenever(() => summary.value.isComplete, refresh)

  return {
    summary,
    clock,
    area,
    draft,
    text,
    sendStatus,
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
