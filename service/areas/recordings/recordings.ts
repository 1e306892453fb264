import { PassThrough } from 'node:stream'
import type { Call, LessonCall } from '../../core/router'
import { perLesson } from '../../core/state'
import { flvHeader, flvTag } from '../../rtmp/flv'
import type { Channel, Sink } from '../../rtmp/receiver'

interface Push {
  /** How much has arrived. */
  seconds: number
  /** The file in the storage, once the push has ended. */
  key?: string
}

interface Playback {
  pushes: Push[]
  originFiles: { presentationId: string; bucket: string; key: string; size: number }[]
}

export const playbackOf = perLesson((): Playback => ({ pushes: [], originFiles: [] }))

/** Stores one push as an FLV file of the lesson's playback. */
export function recordPush({ service: { storage }, world, lesson }: LessonCall<never>): Sink {
  const push: Push = { seconds: 0 }
  const key = `recordings/${world.edition}/${lesson.id}/${playbackOf(lesson).pushes.push(push)}.flv`
  const file = new PassThrough()
  file.write(flvHeader)
  storage.receive(file, 'video/x-flv').then(
    object => {
      if (!world.discarded.aborted) storage.store((push.key = key), object)
    },
    error => console.error('A recording is lost:', error),
  )
  return {
    write(tag) {
      push.seconds = Math.max(push.seconds, tag.time / 1000)
      file.write(flvTag(tag))
    },
    end: () => file.end(),
  }
}

/** Returns the channel's push address. It is numeric, because ffmpeg does not know the service's host names. */
export const openChannel = ({ service }: Pick<Call, 'service'>, name: string, channel: Channel): string =>
  service.address.replace('http:', 'rtmp:') + service.rtmp.open(name, channel)

/** Opens a channel that only records. Returns its address. */
export const openRecordingChannel = (call: LessonCall<never>): string =>
  openChannel(call, `lesson-${call.lesson.id}`, () => (call.lesson.endedAt ? undefined : recordPush(call)))
