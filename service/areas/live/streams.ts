import { randomBytes } from 'node:crypto'
import type { Call, LessonCall } from '../../core/router'
import { perWorld } from '../../core/state'
import { openChannel, recordPush } from '../recordings/recordings'
import { Push } from './push'

/** A push address. It takes one publisher at a time, who may reconnect. */
export interface Stream {
  name: string
  pushUrl: string
  /** Unset for an outside tool's address, which any lesson may use. */
  lessonId?: string
  push?: Push
  /** Refuses further pushes. */
  closed?: boolean
  /** Called when a publisher has come or gone. */
  onChange?: () => void
}

/** By name, oldest first. */
export const streamsOf = perWorld(() => new Map<string, Stream>())

/** What the console has switched on. */
export const liveFaultsOf = perWorld(() => ({ refusesPushes: false, noPermissionMessage: '' }))

/** A lesson's own stream is also recorded for its playback. */
export function openStream(call: Call<never> | LessonCall<never>): Stream {
  const inLesson = 'lesson' in call ? call : undefined
  const name = randomBytes(8).toString('hex')

  const pushUrl = openChannel(call, name, () => {
    if (stream.closed || inLesson?.lesson.endedAt || liveFaultsOf(call.world).refusesPushes) return undefined
    // The old connection may not have timed out yet.
    stream.push?.end()
    const push = (stream.push = new Push())
    const recording = inLesson && recordPush(inLesson)
    stream.onChange?.()
    return {
      write(tag) {
        push.write(tag)
        recording?.write(tag)
      },
      end() {
        push.end()
        recording?.end()
        if (stream.push !== push) return
        stream.push = undefined
        stream.onChange?.()
      },
    }
  })
  const stream: Stream = { name, pushUrl, lessonId: inLesson?.lesson.id }
  streamsOf(call.world).set(name, stream)
  return stream
}
