import { formatCountdown } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { findProblem } from './current-problem'
import { setProblem, timingOf } from './problem-calls'
import { ISCOLLECTED, startingValue } from './timing'

/**
 * The answer clock of one problem. It follows the service's reports about that problem by itself; the caller only
 * asks for the first one, with `askProblemInfo`.
 */
export function useProblemCountdown(problemId: MaybeRefOrGetter<Id | undefined>) {
  const { state } = useStore()
  const isOwn = (id: Id | undefined) => sameId(id, toValue(problemId))

  /** Seconds, or -1 for none. */
  const limit = ref(-1)
  /** Seconds left or, without a limit, elapsed. Undefined while idle or unknown. */
  const newTime = ref<number>()
  const durationLeft = computed(() =>
    newTime.value === undefined ? '--:--' : formatCountdown(newTime.value),
  )
  let initTime = 1
  let startedAt = 0

  const { pause: endTimers, resume } = useIntervalFn(tick, 1000, { immediate: false })

  function initTimeFn(leaveTime: number, newLimit: number, since = Date.now()): void {
    initTime = leaveTime
    startedAt = since
    limit.value = newLimit
    update()
    resume()
  }

  /** From the wall clock, so that late ticks do not add up. */
  function update(): void {
    const elapsed = Math.round((Date.now() - startedAt) / 1000)
    newTime.value = limit.value === -1 ? initTime + elapsed : initTime - elapsed
  }

  function tick(): void {
    if (newTime.value! > 0) return update()
    endTimers()
    const id = toValue(problemId)!
    setProblem(id, true, true)
    if (state.lesson?.digitalPen && isOwn(state.device.currProblem?.id)) {
      eventBus.emit('DIGITAL_PEN_PROBLEM', { command: 'problemfinished', val: { problemId: id } })
    }
  }

  /** From what is known. The service is asked as well, but may not answer. */
  function beginTime(id: Id | undefined): void {
    endTimers()
    newTime.value = undefined
    if (id === undefined) return
    const timing = timingOf(id)
    if (timing) initTimeFn(timing.leaveTime, timing.limit, timing.receivedAt)
    else if (findProblem(id)?.isFinished) newTime.value = ISCOLLECTED
  }

  watch(() => toValue(problemId), beginTime, { immediate: true, flush: 'sync' })
  watch(
    () => state.currentProblemInfo,
    info => {
      if (isOwn(info.problemId)) initTimeFn(info.leaveTime!, info.limit!, info.receivedAt)
    },
    { flush: 'sync' },
  )
  onScopeDispose(
    eventBus.on('pro-msg.yanshilecturer', report => {
      if (!isOwn(report.prob)) return
      const rounded = { ...report, limit: Math.round(report.limit) }
      initTimeFn(startingValue(rounded, Math.round), rounded.limit)
    }),
  )
  onScopeDispose(
    eventBus.on('pro-msg.shoutilecturer', ({ problemid }) => {
      if (!isOwn(problemid)) return
      endTimers()
      newTime.value = ISCOLLECTED
    }),
  )

  return { limit, newTime, durationLeft }
}
