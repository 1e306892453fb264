/*
 * Lets students find and play the live of their lesson and adds up how long they watch. A play
 * request leads from the stream's name to a running live shown to the class, and from there to the
 * current push, which is served as FLV or HLS. This is looked up anew for each request, so HLS
 * stops with the live, while an FLV response already under way is not cut by it.
 */
import type { HeartbeatRecord } from '@/shared/records/live-reports'
import { ServiceError } from '../../core/errors'
import { Raw, type Call, type Router } from '../../core/router'
import { perLesson } from '../../core/state'
import { runningLessons } from '../lessons/lessons'
import { addressesOf, runningLive } from './lives'
import { flvStream, hlsFile, playlist, qualities } from './renditions'

/** Seconds of watching by the user's id, summed from the heartbeats. */
export const watchTimeOf = perLesson((): Record<string, number> => ({}))

const offAir = () => new ServiceError(404, 'not on air', { status: 404 })

function wantedPush({ world, text }: Call<'stream' | 'quality'>) {
  // The play address names no lesson, so all running ones are searched for the stream.
  const live = runningLessons(world)
    .map(runningLive)
    .find(one => one?.wsPush && one.stream.name === text('stream'))
  const push = live?.stream.push
  const quality = qualities.find(name => name === text('quality'))
  // A publisher who has connected but sent no sound or picture yet counts as off air, and so does
  // an unknown quality.
  if (!push?.isPlayable || !quality) throw offAir()
  return { push, quality }
}

export function studentRoutes(routes: Router): void {
  routes.inLesson('GET', '/api/v3/lesson/live/get-info', ({ world, lesson, number }) => {
    const live = runningLive(lesson)
    // A replay-only live and the id of an earlier one both give null, not an error.
    if (!live?.wsPush || live.liveId !== number('live_id')) return null
    const { liveurl, streams } = addressesOf(world, live)
    return { type: live.type, ...liveurl, adaptiveFlv: streams.flv, adaptiveHls: streams.hls }
  })

  routes.open('GET', '/play/{stream}/{quality}.flv', call => {
    const { push, quality } = wantedPush(call)
    return new Raw(flvStream(push, quality), 'video/x-flv')
  })

  routes.open('GET', '/play/{stream}/{quality}/{file}', async call => {
    const { push, quality } = wantedPush(call)
    const name = call.text('file')
    const file = await hlsFile(push, quality, name)
    if (!file) throw offAir()
    return new Raw(file, name === playlist ? 'application/vnd.apple.mpegurl' : 'video/mp2t')
  })

  routes.open('POST', '/video-log/heartbeat/', ({ world, request }) => {
    const records = request.fields.heart_data
    if (!Array.isArray(records)) throw new ServiceError(400, 'heart_data is missing')
    for (const { lesson_id, u, i } of records as HeartbeatRecord[]) {
      const lesson = world.lessons.get(String(lesson_id))
      // A heartbeat for an unknown lesson is skipped without losing the others. With 10 stored, an
      // `i` of 5 makes 15, and a user without an entry starts from 0.
      if (lesson) watchTimeOf(lesson)[u] = (watchTimeOf(lesson)[u] ?? 0) + i
    }
  })
  routes.open('POST', '/video-log/log/unified/', () => {})
}
