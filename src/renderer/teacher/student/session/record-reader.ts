import { unwrap, type CallResult } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import type { LessonSession } from '@/renderer/features/lesson/lesson-session'

/** What changes more often than this, in milliseconds, is read once that is over. */
const quietTime = 500
const longestPause = 15_000

export type RecordReader = ReturnType<typeof createRecordReader>

/**
 * Knows whether one record of the service is current. It is read when it is asked for, and a read that fails is repeated for
 * as long as the lesson lasts. `take` gets what the service answers, which may be nothing.
 */
export function createRecordReader<Data>(
  whileInLesson: LessonSession['whileInLesson'],
  call: () => Promise<CallResult<Data>>,
  take: (data: Data | undefined) => void,
) {
  let isOutdated = false
  let reading: Promise<void> | undefined
  /** Somebody has waited for it in vain. */
  let isLate = false
  let isAwaited = false
  let [quietAt, nextRead] = [0, 0]
  let endPause = () => {}

  async function read(): Promise<void> {
    isLate = false
    for (let pause = 1000; isOutdated; pause = Math.min(1.5 * pause, longestPause)) {
      while (performance.now() < nextRead) {
        const asked = new Promise<void>(resolve => (endPause = resolve))
        await whileInLesson(Promise.race([asked, sleep(nextRead - performance.now())]))
      }
      isOutdated = false
      const reply = await whileInLesson(call())
      try {
        take(unwrap(reply))
      } catch (error) {
        console.error('[lesson record] exception:%s', error) // the record may also be malformed
      }
      if (reply.ok || !reply.isTemporary) continue
      isOutdated = true
      nextRead = performance.now() + pause
    }
    reading = undefined
  }

  return {
    /** It has changed, or was never read. */
    ask(): void {
      const now = performance.now()
      nextRead = now < quietAt && !isAwaited ? now + quietTime : now
      quietAt = now + quietTime
      isOutdated = true
      reading ??= read()
      endPause()
    },

    /** Resolves once it is current, but after `timeout` at the latest. Only the first waits for a late one. */
    async settled(timeout: number): Promise<void> {
      if (!reading || isLate) return
      // Also while changes follow each other, or students would stay behind the class.
      isAwaited = true
      nextRead = 0
      endPause()
      const isRead = reading.then(() => true)
      isLate = !(await whileInLesson(Promise.race([isRead, sleep(timeout).then(() => false)])))
      isAwaited = false
    },
  }
}
