import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useStore } from '@/store'

/**
 * Tells whether a running meeting is meant for this student. A director's meeting is for the guests only: the
 * others watch the programme.
 */
export function useMeetingOffer(): (interactive?: boolean) => boolean {
  const { state } = useStore()
  const { checkin } = useLessonSession()
  return (interactive = false) => (state.lesson?.hasLiveCaster ? Boolean(checkin.isGuest) : interactive)
}
