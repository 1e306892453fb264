import type { BusMessages } from '@/renderer/common/bus-messages'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import { onScopeDispose, ref } from 'vue'

export const RushStatus = { init: 0, countdown: 1, rushing: 2, rushend: 3 } as const
type Winner = Extract<BusMessages['VOTE_RUSH'], { command: 'rushsuc' }>['val']

export const raceDuration = 30_000
/** The devices show the winner for this long before they are told that the race is over. */
const winnerDuration = 10_000

/** A race among the students' answer devices, which take part through the event bus. */
export function useRush() {
  const { after } = useTimers()
  const status = ref<(typeof RushStatus)[keyof typeof RushStatus]>(RushStatus.init)
  const countdown = ref(3)
  const user = ref<Winner>()
  let cancelStep = () => {}

  /** Only one step is ever pending. */
  function schedule(delay: number, step: () => void): void {
    cancelStep()
    cancelStep = after(delay, step)
  }

  function count(seconds: number): void {
    countdown.value = seconds
    schedule(1000, seconds > 1 ? () => count(seconds - 1) : open)
  }

  function open(): void {
    status.value = RushStatus.rushing
    // Before the announcement, which a device may answer at once.
    schedule(raceDuration, end)
    eventBus.emit('VOTE_RUSH', { command: 'rushstart' })
  }

  function end(): void {
    status.value = RushStatus.rushend
    eventBus.emit('VOTE_RUSH', { command: 'rushend', val: {} })
  }

  function again(): void {
    user.value = undefined
    status.value = RushStatus.countdown
    count(3)
  }

  eventBus.handle('VOTE_RUSH', {
    rushsuc(winner) {
      user.value = winner
      status.value = RushStatus.rushend
      schedule(winnerDuration, end)
    },
  })
  onScopeDispose(() => eventBus.emit('VOTE_RUSH', { command: 'rushend', val: { isFinish: true } }))

  return { status, countdown, user, again, start: () => status.value === RushStatus.init && again() }
}
