import type { ToMacAddin } from '@/shared/addin-messages'
import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import type { EditedProblem, Points } from './edited-problem'

/**
 * The add-in changes whichever slide is in front. So send what is typed with every key: by the time the field is left,
 * the teacher may have clicked on another slide.
 */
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
export function useRemarkEdits(problem: Ref<EditedProblem>): void {
  function sendRemark(): void {
    const { hasRemark, remark = '' } = problem.value
    sendToAddin({ op: 'setremark', remark, hasRemark })
  }
  watchEdits(problem, ({ hasRemark }) => hasRemark, sendRemark)
  watchEdits(
    problem,
    ({ remark = '' }) => remark,
    remark => remark && sendRemark(),
  )
}
