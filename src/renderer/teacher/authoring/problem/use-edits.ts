import { useTimers } from '@/renderer/common/use-timers'
import type { ToMacAddin } from '@/shared/addin-messages'
import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import type { EditedProblem, Points } from './edited-problem'

const pause = 200

export const sendToAddin = (message: ToMacAddin) => useStore().dispatch('sendMacAddinMsg', message)

/**
 * Calls `changed` for each edit of a value. What another slide's problem brings is none: the add-in has it, and by the
 * time it came back, the teacher could be on a third slide.
 */
export function watchEdits<Value extends string | number | boolean>(
  problem: Ref<EditedProblem>,
  read: (problem: EditedProblem) => Value,
  changed: (value: Value, before: Value) => void,
): void {
  watch(
    () => [problem.value, read(problem.value)] as const,
    ([record, value], [lastRecord, before]) => {
      if (record === lastRecord && value !== before) changed(value, before)
    },
  )
}

/** Sends only the last message of a burst, for each `key`. It is dropped when the teacher goes to another slide. */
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

/** Calls `accept` for each edit of a number; one that is out of range is replaced by the number before. */
export function useCheckedPoints(
  problem: Ref<EditedProblem>,
  field: 'score' | 'halfScore',
  isInRange: (points: Points) => boolean,
  accept: (points: Points, isRestored: boolean) => void,
): void {
  let isRestored = false
  watchEdits(
    problem,
    record => record[field] ?? '',
    (points, before) => {
      const wasRestored = isRestored
      isRestored = !wasRestored && !isInRange(points)
      if (isRestored) problem.value[field] = before
      else accept(points, wasRestored)
    },
  )
}

/** Sends the answer analysis whenever it is edited. Emptying the text sends nothing. */
export function useRemarkEdits(problem: Ref<EditedProblem>, send: (message: ToMacAddin) => void): void {
  function sendRemark(): void {
    const { hasRemark, remark = '' } = problem.value
    send({ op: 'setremark', remark, hasRemark })
  }
  watchEdits(problem, ({ hasRemark }) => hasRemark, sendRemark)
  watchEdits(
    problem,
    ({ remark = '' }) => remark,
    remark => remark && sendRemark(),
  )
}
