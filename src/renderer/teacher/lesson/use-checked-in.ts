import { eventBus } from '@/renderer/common/event-bus'
import { getCheckinList } from '@/renderer/common/lesson/lesson-calls'
import type { LessonSocket } from '@/renderer/common/lesson/use-lesson-socket'
import { useTimers } from '@/renderer/common/use-timers'
import { LessonType } from '@/shared/constants'
import type { Member } from '@/shared/records/member'
import { useStore } from '@/store'
import type { Visit } from './use-visit'

/** Keeps the list of who has checked in. */
export function useCheckedIn({ socket, visit }: { socket: LessonSocket; visit: Visit }) {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  let cancelRetry = () => {}

  /** Adds those whom the socket has not reported, for they came before it stood or while it was lost. */
  async function loadMembers(): Promise<void> {
    cancelRetry()
    try {
      const meeting = state.lesson?.type === LessonType.INTERACTIVE
      const found = await visit.during(getCheckinList(meeting))
      // In the order in which they came; whoever came since the service answered is last.
      const members = new Map(found.map(member => [String(member.id), member]))
      for (const member of state.members) members.set(String(member.id), member)
      if (members.size > state.members.length) dispatch('setMembers', [...members.values()])
    } catch (error) {
      console.error('[getCheckinList] exception:%s', error)
      cancelRetry = after(3000, () => void loadMembers())
    }
  }

  socket.onMessages({
    hello: loadMembers,
    signin({ uid, name, nickname = '', avatar }) {
      const user: Member = {
        id: uid,
        uid,
        name: name || nickname,
        avatar,
        role: 'student',
        joined: false,
        video: false,
        audio: false,
        active: false,
      }
      // So that the picture is there when the name is.
      if (avatar) new Image().src = avatar
      eventBus.emit('ROLLCALL', { command: 'signin', val: { user } })
      dispatch('addMember', user)
    },
  })

  return { loadMembers }
}
