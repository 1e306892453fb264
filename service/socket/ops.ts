import type { OutgoingOp } from '@/shared/lesson-messages'
import type { OpCall } from './lesson-sockets'
import { connectionOps } from './ops/connection'

export interface Ops {
  set<Op extends OutgoingOp>(op: Op, handle: (call: OpCall<Op>) => void): void
  get(op: string): ((call: OpCall) => void) | undefined
}

/**
 * What the service does with a message by its op, one file per area. An op that nobody claims is handed
 * to the other members as it came.
 */
export function lessonOps(): Ops {
  const ops: Ops = new Map()
  connectionOps(ops)
  return ops
}
