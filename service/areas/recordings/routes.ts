/*
 * Gives teachers an address to push a lesson's recording to, and notes presentation files that are
 * already in the storage. Both end up in the lesson's playback: pushes are added by the sink
 * behind the address, files directly by the route. The control routes show that playback and call
 * the RTMP server's cut.
 */
import { ReservationType } from '@/shared/constants'
import { ossBucket } from '../../core/address'
import { badRequest, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { presentationById } from '../presentations/presentations'
import { meetingOf } from '../tencent-meeting/meetings'
import { openRecordingChannel, playbackOf } from './recordings'

export function recordingRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/meeting/create-oss-live-channel', call => {
    const { running } = meetingOf(call.lesson)
    const isBooked = call.number('reservationType') === ReservationType.MEETING
    // A booked meeting needs no matching id, only that one is running; otherwise the id sent must
    // be the running meeting's.
    if (!running || (!isBooked && running.meetingId !== call.text('meetingId'))) {
      throw new ServiceError(400, '会议不存在')
    }
    return { pushUrl: openRecordingChannel(call) }
  })

  routes.teaching('POST', '/api/v3/lesson/presentation/saveOssPath', ({ service, lesson, text, number }) => {
    const presentationId = text('presentationId')
    presentationById(lesson, presentationId)
    const [bucket, key] = [text('bucket'), text('filePath')]
    if (bucket !== ossBucket || !service.storage.find(key)) throw new ServiceError(400, '文件不存在')
    playbackOf(lesson).originFiles.push({ presentationId, bucket, key, size: number('size') ?? 0 })
  })

  routes.open('GET', '/_control/playback', ({ world, text }) => {
    const lesson = world.lessons.get(text('lessonId'))
    if (!lesson) throw badRequest('no such lesson')
    return playbackOf(lesson)
  })
  routes.open('POST', '/_control/cut-pushes', ({ service }) => service.rtmp.cut())
}
