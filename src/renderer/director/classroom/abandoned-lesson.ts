import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import { trackSave } from '../common/pending-save'

/** By scheme, the last call that should end its lesson. */
const endings = new Map<number, Promise<unknown>>()

/** After a failed start, the scheme's class may be in a lesson that nobody teaches. */
export function endAbandonedLesson(liveCasterId: number): void {
  function end() {
    const call = callService('POST', API.director.end_director, { liveCasterId }, { timeout: 10_000 })
    endings.set(liveCasterId, call)
    trackSave(call)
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
