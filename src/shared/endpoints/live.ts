import type { Id } from '../records/id'

export interface Endpoints {
  'POST /api/v3/lesson/danmu/wordcloud/clean': { request: { lessonId: Id } }
  /** Ends a push to an outside address. */
  'POST /api/v3/lesson/live/stop-live': { request: { liveId: Id } }
}
