import { CallFailure } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { foreignPicture } from '@/renderer/common/foreign-picture'
import { useTimers } from '@/renderer/common/use-timers'
import { getCheckinList } from '@/renderer/features/lesson/lesson-calls'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { LessonType } from '@/shared/constants'
import type { Member } from '@/shared/records/member'
import { useStore } from '@/store'
import { useAbsence } from './use-absence'

/** After the last retry the list waits for the next reconnect. */
const retryDelays = [3000, 6000, 12_000, 24_000, 48_000]
/** Milliseconds for which check-ins are collected before they are shown. */
const batchDelay = { quiet: 100, rush: 700 }
/** A batch of more students than this means that the class is rushing in. */
const rushSize = 3

/** Keeps the store's `members` equal to the service's check-in list. */
export function useCheckedIn(): void {
  const { onReady, onMessages, whileInLesson } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const readAbsence = useAbsence()
  let cancelRetry = () => {}
  /** Who has checked in since the latest request began, and so may be missing from its reply. */
  let arrivals: Member[] | undefined

  async function loadMembers(attempt = 0): Promise<void> {
    cancelRetry()
    const ownArrivals: Member[] = (arrivals = [])
    const isLatest = () => arrivals === ownArrivals
    try {
      const listed = await whileInLesson(getCheckinList(state.lesson?.type === LessonType.INTERACTIVE))
      if (!isLatest()) return
      const ids = new Set(listed.map(({ id }) => String(id)))
      dispatch('setMembers', listed)
      for (const member of ownArrivals) if (!ids.has(String(member.id))) dispatch('addMember', member)
      void readAbsence()
    } catch (error) {
      console.error('[getCheckinList] exception:%s', error)
      const delay = retryDelays[attempt]
      if (delay && isLatest() && error instanceof CallFailure && error.isTemporary)
        cancelRetry = after(delay, () => void loadMembers(attempt + 1))
    }
  }

  const pending: Member[] = []

  let isRush = false

  /**
   * A whole class checks in within seconds. Loading and decoding a picture for each arrival would stall the page,
   * so in a rush only the last few of a long batch reach the screen, and none is preloaded.
   */
  function addSoon(member: Member): void {
    if (pending.push(member) > 1) return
    // Preloaded, so that the picture appears with the name.
    if (member.avatar && !isRush) new Image().src = foreignPicture(member.avatar, 'avatar')
    after(isRush ? batchDelay.rush : batchDelay.quiet, () => {
      isRush = pending.length > rushSize
      for (const next of pending.splice(0)) dispatch('addMember', next)
    })
  }

  if (state.members.length > 0) dispatch('setMembers', [])
  onReady(() => loadMembers())
  onMessages({
    // Check-ins were missed while the socket was closed.
    hello: () => loadMembers(),
    signin({ uid, name, nickname = '', avatar, sid }) {
      const user: Member = {
        id: uid,
        uid,
        name: name || nickname,
        avatar,
        schoolNumber: sid?.toString(),
        role: 'student',
        joined: false,
        video: false,
        audio: false,
        active: false,
      }
      eventBus.emit('ROLLCALL', { command: 'signin', val: { user } })
      arrivals?.push(user)
      addSoon(user)
    },
  })
}
