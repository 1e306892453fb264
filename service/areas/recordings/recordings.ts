import { PassThrough } from 'node:stream'
import type { LessonCall } from '../../core/router'
import { perLesson } from '../../core/state'
import { flvHeader, flvTag } from '../../rtmp/flv'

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

/** Opens a channel that stores each push as an FLV file. Returns its address. */
export function openRecordingChannel({ service, world, lesson }: LessonCall<never>): string {
  const { storage, rtmp, address } = service
  const path = rtmp.open(`lesson-${lesson.id}`, () => {
    if (lesson.endedAt) return undefined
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
  })
  // ffmpeg does not know the service's host names.
  return address.replace('http:', 'rtmp:') + path
}
