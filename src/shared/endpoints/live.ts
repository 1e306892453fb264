import type { Id } from '../records/id'

export interface Endpoints {
  /** Ends a push to an outside address. */
  'POST /api/v3/lesson/live/stop-live': { request: { liveId: Id } }
}
