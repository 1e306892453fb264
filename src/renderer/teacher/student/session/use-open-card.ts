import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { CardType, type TimelineCard } from '@/shared/records/student'
import { useStore } from '@/store'
import { computed, watch } from 'vue'
import { useRouter } from 'vue-router'
import { useStudentLesson } from '../student-lesson'
import type { StudentTimeline } from '../timeline/student-timeline-mixin'

const pages: Partial<Record<CardType, string>> = {
  [CardType.SLIDE]: '/student/ppt/',
  [CardType.SCREENSHOT]: '/student/ppt/',
  [CardType.SHARED_BOARD]: '/student/ppt/',
  [CardType.QUIZ]: '/student/webview/',
  [CardType.GROUP]: '/student/webview/',
  [CardType.RED_PACKET]: '/student/hongbao/',
  [CardType.POST]: '/student/submission_share/',
  [CardType.ANSWER]: '/student/subjective_share/',
  [CardType.REVIEW]: '/student/evaluation/',
  [CardType.BOARD]: '/student/board/',
}

/** Dialogs that the student has opened. They have a route too, so the next card's would close them. */
const dialogs = ['stusharingOptions', 'bind-txmeet']

/** Undefined for a card without a page, which is a message. */
function pathOf(card?: TimelineCard): string | undefined {
  if (!card) return undefined
  const prefix = 'pageURL' in card ? card.pageURL : pages[card.type]
  return prefix && prefix + card.index
}

/** A grouping that has no place for the student yet is opened only by the student. */
const opensByItself = (card?: TimelineCard): boolean =>
  Boolean(pathOf(card)) && !(card?.type === CardType.GROUP && !card.href)

/** Keeps the route on the selected card, and `currSlide` on the card that the class is `showing`. */
export function useOpenCard({ showing, latest }: Pick<StudentTimeline, 'showing' | 'latest'>) {
  const { state, dispatch } = useStore()
  const { lessonId, onLeave } = useLessonSession()
  const { openCard } = useStudentLesson()
  const { after } = useTimers()
  const router = useRouter()
  const selected = computed(() => state.student.cards[state.student.slideIndex])
  const isInDialog = () => dialogs.includes(String(router.currentRoute.value.name))

  // A card's route would cancel the navigation that leaves the lesson.
  let isLeaving = false
  onLeave(() => void (isLeaving = true))

  function handleViewDetail(card?: TimelineCard): void {
    const path = pathOf(card)
    if (isLeaving || isInDialog()) return
    // Forced, because another card may have taken the position that the route names.
    if (path) void router.push({ path, force: true, replace: card === openCard.value })
    else if (openCard.value) void router.replace({ name: 'student', query: { id: lessonId.value } })
  }

  watch([selected, () => state.student.slideIndex], ([card]) => {
    handleViewDetail(card)
    if (!card) return
    if (card.isUnseen) dispatch('student/updateCard', { key: card.key, changes: { isUnseen: false } })
    if (state.student.cannotbeclosedMsg === card) dispatch('student/setCannotbeclosedMsg', null)
    if (state.student.canbeclosedMsg === card) dispatch('student/setCanbeclosedMsg', null)
  })

  watch(
    router.currentRoute,
    ({ path, name, params }) => {
      const card = state.student.cards[Number(params['index'])]
      const fits = path === pathOf(card) || (name === 'quiz' && card?.type === CardType.QUIZ)
      openCard.value = fits ? card : undefined
    },
    { flush: 'sync' },
  )

  // A dialog leads back to no card, or to one that is no longer the selected one.
  watch(isInDialog, () => openCard.value !== selected.value && handleViewDetail(selected.value))

  watch(showing, () => after(100, () => dispatch('student/setCurrSlide', showing.value)))

  // The first card of a lesson: there is no page yet that the student could want to keep.
  watch(
    () => state.student.cards.length,
    () =>
      after(100, () => {
        const card = latest.value
        if (card && state.student.isRendered && !openCard.value && !opensByItself(selected.value))
          dispatch('student/setSlideIndex', card.index)
      }),
  )

  /** Opens it in a second, unless another card is selected before that. */
  function selectLastCard(): void {
    const before = selected.value
    after(1000, () => {
      dispatch('student/setIsRendered', true)
      const card = latest.value
      if (!card || (selected.value !== before && opensByItself(selected.value))) return
      if (card !== selected.value) dispatch('student/setSlideIndex', card.index)
      else if (card !== openCard.value) handleViewDetail(card)
    })
  }

  return { selectLastCard }
}
