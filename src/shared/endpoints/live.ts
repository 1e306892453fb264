import type { Id } from '../records/id'
import type { StreamDefinitions } from '../records/student'

export interface Endpoints {
  /** Where a student can play the running broadcast. */
  'GET /api/v3/lesson/live/get-info': {
    request: { live_id: Id }
    reply: {
      type: number
      flv: string
      hls?: string
      adaptiveFlv?: StreamDefinitions['flv']
      adaptiveHls?: StreamDefinitions['hls']
    } | null
  }
  /** An address to which a meeting is relayed for the lesson's playback. */
  'POST /api/v3/lesson/live/create-rtmp': { reply: { liveId: Id; rtmpUrl: string } }
  /** Ends a push to an outside address, or with `noPush` a meeting's relay, of which the class is not told. */
  'POST /api/v3/lesson/live/stop-live': { request: { liveId: Id; noPush?: boolean } }
}
