import { eventBus } from '@/renderer/common/event-bus'
import { RollcallRange, RollcallStatus } from '@/shared/constants'
import type { RollcallPick, RollcallStudent } from '@/shared/records/member'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { computed, onMounted, shallowRef } from 'vue'
import { passingFaces } from './passing-faces'
import type { ViewProps } from './students'

interface View {
  /** Milliseconds between two faces. */
  speed: number
  /** Draws the next face of the shuffle. */
  shuffle: () => RollcallStudent | undefined
  startCall?: () => void
  pauseCall?: (pick: RollcallPick) => void
}

/** What the three views share: the current list, the shuffle's timer, and the container's commands. */
export function rollcallCommandMixin(props: ViewProps, view: View) {
  const { state } = useStore()
  const isWholeClass = computed(() => state.rollcallRange === RollcallRange.ALLSTUDENTS)
  const currentList = computed((): RollcallStudent[] =>
    isWholeClass.value ? props.allStudents : state.members,
  )
  /** A random student while rolling, then the pick. */
  const user = shallowRef<RollcallStudent | undefined>(
    // Another view has shown the pick, in the other size.
    state.rollcallStatus === RollcallStatus.end ? props.selectedUsers.at(-1) : undefined,
  )
  const picked = computed(() => (state.rollcallStatus === RollcallStatus.end ? user.value : undefined))
  const faceOf = passingFaces()
  const timer = useIntervalFn(() => (user.value = faceOf(view.shuffle())), view.speed, { immediate: false })

  function startCall(): void {
    view.startCall?.()
    timer.resume()
  }

  function pauseCall(pick: RollcallPick): void {
    timer.pause()
    user.value = pick
    view.pauseCall?.(pick)
  }

  eventBus.handle('ROLLCALL', { start: startCall, end: pauseCall })
  // Views load on first use, so "start" may have come before this one.
  onMounted(() => state.rollcallStatus === RollcallStatus.rolling && startCall())

  return {
    isWholeClass,
    currentList,
    user,
    picked,
    change: () => eventBus.emit('ROLLCALL', { command: 'change' }),
    close: () => eventBus.emit('ROLLCALL', { command: 'close' }),
  }
}
