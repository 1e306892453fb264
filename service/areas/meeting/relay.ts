import { ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { perLesson } from '../../core/state'
import { openRecordingChannel } from '../recordings/recordings'
import { runningMeeting } from './meeting'

/** The ids of the lesson's open relays. */
const relaysOf = perLesson(() => new Set<number>())

/** The relay through which a meeting gets into the lesson's playback. */
export function relayRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/live/create-rtmp', call => {
    runningMeeting(call.lesson)
    const liveId = call.world.newId()
    relaysOf(call.lesson).add(liveId)
    return { liveId, rtmpUrl: openRecordingChannel(call) }
  })

  routes.teaching('POST', '/api/v3/lesson/live/stop-live', ({ lesson, number }) => {
    if (!relaysOf(lesson).delete(number('liveId') ?? 0)) throw new ServiceError(400, '直播不存在')
  })
}
