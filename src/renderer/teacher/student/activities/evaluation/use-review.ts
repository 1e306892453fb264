/*
 * Fetches one student answer for grading, keeps the typed score and sends it back.
 * `getGroupReview` must have filled `detail` before `handlesubmit` can send anything; that asks
 * for confirmation if there is a grade already, and then runs `submitReview`. The watcher and
 * `submitReview` share `submitStatus`, which gates both steps of a submit. The field holds points,
 * while the service counts in hundredths: "2.5" is 250.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { provideRefusal, refusalOf } from '@/renderer/common/refusal'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import type { ReviewDetail } from '@/shared/endpoints/reviews'
import { CardType } from '@/shared/records/student'
import { computed, ref, watch } from 'vue'
import { useCard } from '../../use-card'
import { correctedScore } from './review-score'

/** The answer that the student is given to grade, and the grade. */
export function useReview() {
  const { t } = useI18n()
  const toast = useToast()
  const showFailure = useFailureToast()
  const confirm = useOwnConfirm()
  const { after } = useTimers()
  const { card, updateCard } = useCard(CardType.REVIEW)

  const detail = ref<ReviewDetail>()
  const hasFailed = ref(false)
  const refusal = provideRefusal(hasFailed)
  const entry = computed(() => detail.value?.problemResultList?.[0])
  // A missing score counts as -1, which means not graded; 0 is a real grade.
  const isGraded = computed(() => (entry.value?.reviewScore ?? -1) !== -1)
  /** In points. */
  const fullScore = computed(() => (card.value.score ?? 0) / 100)
  /** The field's text. */
  const score = ref('')
  /** The field holds a score that has not been sent. */
  const submitStatus = ref(false)
  const isEdit = ref(false)

  watch(
    score,
    text => {
      submitStatus.value = text !== ''
      // With a full score of 5, "7" becomes "5" at once. Text that is not a number compares as
      // false here and stays.
      if (Number(text) > fullScore.value) score.value = String(fullScore.value)
    },
    { flush: 'sync' },
  )

  async function getGroupReview(): Promise<void> {
    if (!card.value.prob) return
    hasFailed.value = false
    const reply = await callService('POST', API.student.get_problem_review_detail, {
      problemId: card.value.prob,
    })
    if (!reply.ok) {
      console.error('[getGroupReview] exception:%s', reply.message)
      // A temporary failure is retried after 3 s without showing an error. Any other sets the
      // refusal, and nothing is retried from here.
      if (reply.isTemporary) after(3000, () => void getGroupReview())
      else {
        hasFailed.value = true
        refusal.value = refusalOf(reply)
      }
      return
    }
    detail.value = reply.data
    const held = entry.value?.reviewScore ?? -1
    score.value = held > 0 ? String(held / 100) : ''
  }

  async function submitReview(): Promise<void> {
    if (!submitStatus.value || !detail.value || !entry.value) return
    // A pasted score has had no key release to correct it.
    score.value = correctedScore(score.value, fullScore.value)
    // Must follow the assignment to `score`: its synchronous watcher may just have set the flag to
    // true. While it is false, a second submit does nothing.
    submitStatus.value = false
    // Rounded because 2.3 * 100 gives 229.99999999999997 in floating point, and 230 is meant.
    const reviewScore = Math.round(Number(score.value) * 100)
    const reply = await callService('POST', API.student.submit_review_score, {
      reviewId: card.value.reviewid,
      problemId: detail.value.problemId,
      problemResultId: entry.value.problemResultId,
      reviewScore,
    })
    if (!reply.ok) {
      showFailure(reply)
      // After a refusal the same text can't be submitted again until the field changes; after
      // other failures it can.
      if (reply.reason !== 'refused') submitStatus.value = true
      return
    }
    // Makes `isGraded` true, so the next submit asks before it overwrites this grade.
    entry.value.reviewScore = reviewScore
    // Another score may have been entered meanwhile.
    isEdit.value = submitStatus.value
    updateCard({ isComplete: true })
    toast({ type: 'success', message: t('student.sendsuccess') })
  }

  function handlesubmit(): void {
    if (!submitStatus.value) return
    if (!isGraded.value) return void submitReview()
    confirm({
      data: {
        title: t('student.gradedalready'),
        message: t('student.gradedoverwrite'),
        showCancel: true,
        confirmText: t('student.submit'),
        cancelText: t('common.cancel'),
      },
      confirm: () => void submitReview(),
    })
  }

  return { card, detail, hasFailed, entry, isGraded, fullScore, score, isEdit, getGroupReview, handlesubmit }
}
