import type { Ops } from '../../core/ops'
import { perLesson } from '../../core/state'

export const danmuOf = perLesson(() => ({ enabled: false }))

export function danmuOps(ops: Ops): void {
  ops.presenter('turnondanmu', ({ lesson, relay }) => {
    danmuOf(lesson).enabled = true
    relay()
  })

  ops.presenter('turnoffdanmu', ({ lesson, relay }) => {
    danmuOf(lesson).enabled = false
    relay()
  })
}
