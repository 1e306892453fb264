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
  /** Ends a push to an outside address. */
  'POST /api/v3/lesson/live/stop-live': { request: { liveId: Id } }
}
