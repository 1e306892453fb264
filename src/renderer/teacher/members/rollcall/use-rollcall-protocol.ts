import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import { getCheckinPage } from '@/renderer/features/lesson/lesson-calls'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { RollcallStatus } from '@/shared/constants'
import type { RollcallPick, RollcallStudent } from '@/shared/records/member'
import { useStore } from '@/store'
import { useThrottleFn, whenever } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { announceEnd } from './announce-end'
import { withDetails } from './students'

/** After this time, the request for a pick must have been lost. */
const longestPick = 3000

interface Options {
  currentList: () => RollcallStudent[]
  onRolling: () => void
  onPick: (pick: RollcallPick) => void
}

/** One opening of the roll call. The client only shuffles faces: the service picks the student. */
export function useRollcallProtocol({ currentList, onRolling, onPick }: Options) {
  const { state, dispatch } = useStore()
  const { whileInLesson, send, onLeave } = useLessonSession()
  const { isInteractive } = useLessonView()
  const devices = useAnswerDevices()
  const selectedUsers = shallowRef<RollcallPick[]>([])
  const checkinCount = ref(0)
  const isRolling = computed(() => state.rollcallStatus === RollcallStatus.rolling)
  let isClosed = false
  /** When the pick was asked for. */
  let askedAt = 0

  /** Refreshes the check-in list and announces the roll call. Returns false if it was closed meanwhile. */
  async function wakeUp(): Promise<boolean> {
    const reply = await whileInLesson(getCheckinPage(1, 1000, isInteractive.value))
    if (isClosed) return false
    if (reply) {
      const members = reply.members.map(member => ({ ...member, video: false, audio: false }))
      dispatch('mergeMembers', members)
      checkinCount.value = reply.totalNum || checkinCount.value
    }
    if (isRolling.value) beginRolling()
    else sendOpened()
    return true
  }

  const sendOpened = () => send('callwokeup', { sc: state.members.length })
  const sendPick = ({ uid, dt }: RollcallPick) => send('callpaused', { uid, dt })

  /** Tells the phones again, which may have missed it. */
  function announce(): void {
    const pick = selectedUsers.value.at(-1)
    if (isRolling.value) send('callstarted')
    else if (state.rollcallStatus === RollcallStatus.end && pick) sendPick(pick)
    else sendOpened()
  }

  function beginRolling(): void {
    askedAt = 0
    send('callstarted')
    onRolling()
    devices.started()
  }

  function applyPick(received: RollcallPick): void {
    sendPick(received)
    const pick = withDetails(received, currentList())
    onPick(pick)
    selectedUsers.value = [...selectedUsers.value, pick]
    dispatch('setRollcallStatus', RollcallStatus.end)
    devices.picked(pick)
  }

  const start = () => dispatch('setRollcallStatus', RollcallStatus.rolling)

  /** Asks the service for its pick. The shuffle goes on until that arrives, and an impatient press must not ask twice. */
  function stop(): void {
    if (!isRolling.value || Date.now() - askedAt < longestPick) return
    askedAt = Date.now()
    send('callpause')
  }

  const toggle = useThrottleFn(() => (isRolling.value ? stop() : start()), 500, false)

  /** However it goes. */
  function announceOnce(): void {
    if (!isClosed) announceEnd(send)
    isClosed = true
  }

  function close(): void {
    announceOnce()
    dispatch('setVisibleRollcall', false)
  }

  whenever(isRolling, beginRolling)
  whenever(() => state.rollcallSelected, applyPick)
  // Afterwards the socket is closed.
  onLeave(announceOnce)
  onScopeDispose(() => {
    announceOnce()
    dispatch('setRollcallStatus', RollcallStatus.init)
  })

  return { selectedUsers, checkinCount, isRolling, wakeUp, announce, start, stop, toggle, close }
}

/** Announces the roll call to the base station of the answer devices. */
function useAnswerDevices() {
  const { state } = useStore()
  const { after } = useTimers()
  let cancelEnd = () => {}
  const end = () => eventBus.emit('VOTE_PRESENTATION', { command: 'rollcallend' })

  onScopeDispose(() => {
    if (state.featureFlags.vote && state.platform === 'win32') end()
  })

  return {
    started(): void {
      if (!state.featureFlags.vote) return
      cancelEnd()
      eventBus.emit('VOTE_PRESENTATION', { command: 'rollcallstart' })
    },
    picked({ uid }: RollcallPick): void {
      if (!state.featureFlags.vote) return
      eventBus.emit('VOTE_PRESENTATION', { command: 'rollcallstop', val: { uid } })
      cancelEnd()
      cancelEnd = after(10_000, end)
    },
  }
}
