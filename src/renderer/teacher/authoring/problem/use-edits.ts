import { useTimers } from '@/renderer/common/use-timers'
import type { ToMacAddin } from '@/shared/addin-messages'
import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import type { EditedProblem, Points } from './edited-problem'

const pause = 200

export const sendToAddin = (message: ToMacAddin) => useStore().dispatch('sendMacAddinMsg', message)

/**
 * Sends only the last message of a burst, for each `key`. It is dropped when the teacher has gone to another slide,
 * where the add-in would apply it to the wrong problem.
 */
export function useBursts(problem: Ref<EditedProblem>) {
  const { after } = useTimers()
  const pending = new Map<unknown, () => void>()
  watch(problem, () => {
    for (const cancel of pending.values()) cancel()
    pending.clear()
  })
  return (message: ToMacAddin, key: unknown = message.op) => {
    pending.get(key)?.()
    pending.set(
      key,
      after(pause, () => sendToAddin(message)),
    )
  }
}

/** Calls `accept` for each change of a number; one that is out of range is replaced by the number before. */
export function useCheckedPoints(
  problem: Ref<EditedProblem>,
  field: 'score' | 'halfScore',
  isInRange: (points: Points) => boolean,
  accept: (points: Points, isRestored: boolean) => void,
): void {
  let isRestored = false
  watch(
    () => [problem.value, problem.value[field] ?? ''] as const,
    ([record, points], [lastRecord, before]) => {
      if (points === before) return
      const wasRestored = isRestored
      isRestored = false
      if (wasRestored || isInRange(points)) return accept(points, wasRestored)
      // What another slide's problem brings stays as it is.
      if (record !== lastRecord) return
      isRestored = true
      record[field] = before
    },
  )
}

/** Sends the answer analysis whenever it changes. */
export function useRemarkEdits(problem: Ref<EditedProblem>, send: (message: ToMacAddin) => void): void {
  watch(
    () => [problem.value.hasRemark, problem.value.remark ?? ''] as const,
    ([hasRemark, remark], [hadRemark, before]) => {
      if (hasRemark !== hadRemark || (remark && remark !== before))
        send({ op: 'setremark', remark, hasRemark })
    },
  )
}
