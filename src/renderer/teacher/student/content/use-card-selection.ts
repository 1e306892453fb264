import { serviceNow } from '@/renderer/common/service-time'
import { isForControl, isTyping } from '@/renderer/features/presenter/control-keys'
import { MeetingMode } from '@/shared/constants'
import { CardType, type TimelineCard } from '@/shared/records/student'
import { useStore } from '@/store'
import { useEventListener, whenever } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { useStudentLesson } from '../student-lesson'

/** The newest card is on top, so "up" leads to later cards. */
const steps: Partial<Record<string, 1 | -1>> = {
  PageUp: 1,
  ArrowLeft: 1,
  ArrowUp: 1,
  PageDown: -1,
  ArrowRight: -1,
  ArrowDown: -1,
}

const isSlideOrBoard = ({ type }: TimelineCard) => type === CardType.SLIDE || type === CardType.BOARD

/** Moves the selection by key and after the teacher, and closes what belonged to the card before. */
export function useCardSelection(): void {
  const { state, dispatch, subscribe } = useStore()
  const { student } = state
  const { problemMap, newCards } = useStudentLesson()

  // On the window, because the focus falls to the body whenever a card's page goes.
  useEventListener(window, 'keydown', event => {
    const step = steps[event.key]
    // An arrow in an empty blank means the next one, not another card.
    const isTaken = isTyping(event) || isForControl(event) || (event.target as Element).closest('dialog')
    const isShortcut = event.altKey || event.ctrlKey || event.shiftKey || event.metaKey
    if (!step || isTaken || isShortcut || event.defaultPrevented) return
    event.preventDefault()
    let index = student.slideIndex + step
    while (student.cards[index]?.type === CardType.MESSAGE) index += step
    if (student.cards[index]) dispatch('student/setSlideIndex', index)
  })

  /** Stands in for `currSlide` during the 100 ms until that has caught up. */
  let followed: TimelineCard | undefined

  /** An open question stays, because its student may be answering, and so does a new one that is answered. */
  const isOver = (card: TimelineCard) =>
    card.type === CardType.PROBLEM &&
    !newCards.has(card.key) &&
    (card.isComplete || Number(problemMap.get(String(card.problemID))?.end) <= serviceNow())

  function follow(card: TimelineCard): void {
    const current = followed ?? student.currSlide
    const isWatching = current
      ? current.index === student.slideIndex && (isSlideOrBoard(current) || isOver(current))
      : // It has opened by itself, because there was no slide yet.
        student.cards[student.slideIndex]?.type === CardType.SCREENSHOT
    if (!isWatching || !(isSlideOrBoard(card) || card.type === CardType.PROBLEM)) return
    if (card.index !== student.slideIndex) dispatch('student/setIsAutoJump', card.type === CardType.SLIDE)
    followed = card
    dispatch('student/setSlideIndex', card.index)
    dispatch('student/setCannotbeclosedMsg', null)
    dispatch('student/setActivityNum', 0)
  }

  // Not a watcher: it would see only the last of two cards in one tick.
  onScopeDispose(
    subscribe(({ type, payload }) => {
      if (type === 'student/setCannotbeclosedMsg' && payload) follow(payload)
      if (type === 'student/setCurrSlide') followed = undefined
    }),
  )

  // The card, not its position, which also changes when an earlier card is removed.
  watch(
    () => student.cards[student.slideIndex],
    () => {
      const { isAutoJump } = student
      if (!isAutoJump) dispatch('student/setVideoFullscreen', false)
      if (student.rightType !== 'tougao') dispatch('student/setRightType', '')
      dispatch('student/setIsAutoJump', false)
      if (!isAutoJump && !state.localSharing) dispatch('setMeetingLayout', MeetingMode.DEFAULT)
    },
  )

  whenever(
    () => state.meeting.otherscreen,
    () => dispatch('student/setVideoFullscreen', true),
  )
}
