/*
 * Starts and stops lives for teachers. A client either opens an address of the lesson and starts a
 * live on it in a second call, or names an outside tool's address, which is found and started at
 * once. `create-rtmp` opens its own address, for a broadcast live or for a relay that only feeds
 * the recording. Relays are not lives, so their ids are kept apart and `stop-live` has to tell the
 * two kinds of id from each other.
 */
import { randomBytes } from 'node:crypto'
import { deployment } from '@/shared/deployment'
import type { LiveType } from '@/shared/endpoints/live'
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { perLesson } from '../../core/state'
import { runningMeeting } from '../meeting/meeting'
import { openRecordingChannel } from '../recordings/recordings'
import { liveLogoUrl } from '../live-layouts/pictures'
import { endLive, liveById, startLive } from './lives'
import { liveFaultsOf, openStream, streamsOf } from './streams'

const imageWatermark = {
  url: liveLogoUrl,
  width: 240,
  height: 80,
  offset_x: 1640,
  offset_y: 960,
}

/**
 * The token is 16 random bytes as 32 hex digits, new for each call and not kept here.
 */
const engineParams = () => ({ appId: deployment.liveEngineAppId, appToken: randomBytes(16).toString('hex') })

/** The ids of the open relays, through which a meeting gets into the lesson's playback. */
const relaysOf = perLesson(() => new Set<number>())

function checkedType(liveType: number | undefined): LiveType {
  if (liveType !== 1 && liveType !== 2) throw new ServiceError(400, '直播类型错误')
  return liveType
}

export function teacherRoutes(routes: Router): void {
  routes.teaching('GET', '/api/v3/lesson/live/new/get-params', ({ world }) => ({
    ...engineParams(),
    watermark: { imageWatermark },
    noPermissionMessage: liveFaultsOf(world).noPermissionMessage,
  }))
  routes.signedIn('GET', '/api/v3/lesson/live/new/get-params-after-class', engineParams)

  routes.teaching('POST', '/api/v3/lesson/live/new/push-url', call => {
    // The type is only checked here, not stored with the stream. The one sent to `start-live`
    // decides.
    checkedType(call.number('liveType'))
    const { name, pushUrl } = openStream(call)
    return { stream: name, pushUrl }
  })

  routes.teaching('POST', '/api/v3/lesson/live/new/start-live', call => {
    const stream = streamsOf(call.world).get(call.text('stream'))
    // An unknown stream has no `lessonId` to compare, so it is refused just like an outside
    // address or one of another lesson. The whole `pushUrl` must match as well.
    if (stream?.lessonId !== call.lesson.id || stream.pushUrl !== call.text('pushUrl')) {
      throw new ServiceError(refusal.badPushAddress, '推流地址无效')
    }
    return startLive(call, {
      stream,
      type: checkedType(call.number('liveType')),
      wsPush: call.flag('wsPush'),
    })
  })

  routes.teaching('POST', '/api/v3/lesson/live/new/stop-live', call =>
    endLive(call, liveById(call.lesson, call.number('liveId'))),
  )

  routes.teaching('POST', '/api/v3/lesson/live/use-live-push-url', call => {
    const mode = call.number('mode')
    if (mode !== 3 && mode !== 4) throw new ServiceError(400, '直播类型错误')
    // Mode 3 goes by the stream's name, mode 4 by the complete address. Names have 16 hex digits,
    // so an empty room code finds nothing.
    const stream = [...streamsOf(call.world).values()].find(({ name, pushUrl }) =>
      mode === 3 ? name === call.text('roomCode') : pushUrl === call.text('pushUrl'),
    )
    // A stream that belongs to a lesson, even to this one, gets the same refusal as an unknown
    // one.
    if (stream && !stream.lessonId) return startLive(call, { stream, type: 2, wsPush: true })
    throw mode === 3
      ? new ServiceError(refusal.unknownRoom, '房间号不存在')
      : new ServiceError(refusal.badPushAddress, '推流地址无效')
  })

  routes.teaching('POST', '/api/v3/lesson/live/create-rtmp', call => {
    // Any text that is not empty chooses the broadcast. Its value is not used further.
    if (call.text('liveCasterId')) {
      const stream = openStream(call)
      return { ...startLive(call, { stream, type: 2, wsPush: true, caster: true }), rtmpUrl: stream.pushUrl }
    }
    // The result is not used, so this line matters only if it throws. It stands before the id is
    // registered, so that a failure leaves no relay behind.
    runningMeeting(call.lesson)
    const liveId = call.world.newId()
    relaysOf(call.lesson).add(liveId)
    return { liveId, rtmpUrl: openRecordingChannel(call) }
  })

  routes.teaching('POST', '/api/v3/lesson/live/stop-live', call => {
    const liveId = call.number('liveId') ?? 0
    // `delete` returns true for an open relay, and then there is no live to end. Stopping the same
    // relay again falls through to `liveById` and is refused.
    if (!relaysOf(call.lesson).delete(liveId)) endLive(call, liveById(call.lesson, liveId))
  })
}
