import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'

/** By scheme, the last call that should end its lesson. */
const endings = new Map<number, Promise<unknown>>()

/** The close button can have cut it off while the service still works on it. */
let lastStart: Promise<unknown> = Promise.resolve()

export function trackStart(start: Promise<unknown>): void {
  lastStart = Promise.allSettled([start])
}

/** Waits for the last start and, if that was cut off, for the end of its lesson. */
export async function startSettled(): Promise<void> {
  await lastStart
  await Promise.all(endings.values())
}

/** After a failed start, the scheme's class may be in a lesson that nobody teaches. */
export function endAbandonedLesson(liveCasterId: number): void {
  function end() {
    const call = callService('POST', API.director.end_director, { liveCasterId }, { timeout: 10_000 })
    endings.set(liveCasterId, call)
    return call
  }
  const unlessStarted = whileWanted(() => endings.has(liveCasterId))
  void untilAnswered(end, unlessStarted).then(() => endings.delete(liveCasterId))
}

/** Before the scheme is started again, whose new lesson a repeated call would end. */
export async function stopEnding(liveCasterId: number): Promise<void> {
  const call = endings.get(liveCasterId)
  endings.delete(liveCasterId)
  await call
}
