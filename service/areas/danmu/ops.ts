import type { Ops } from '../../core/ops'
import { perLesson } from '../../core/state'
import { addEvent } from '../timeline/timeline'

export const danmuOf = perLesson(() => ({ enabled: false }))

export function danmuOps(ops: Ops): void {
  ops.presenter('turnondanmu', ({ lesson, message, relay }) => {
    danmuOf(lesson).enabled = true
    relay({ ...message, event: addEvent(lesson, 'DANMU_ON') })
  })

  ops.presenter('turnoffdanmu', ({ lesson, message, relay }) => {
    danmuOf(lesson).enabled = false
    relay({ ...message, event: addEvent(lesson, 'DANMU_OFF') })
  })
}
