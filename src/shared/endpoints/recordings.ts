import type { ReservationType } from '../constants'
import type { Id } from '../records/id'

export interface PushUrlRequest {
  reservationType: ReservationType
  /** Only of a meeting that was started in the lesson. */
  meetingId?: string
}

export interface Endpoints {
  'POST /api/v3/lesson/meeting/create-oss-live-channel': {
    request: PushUrlRequest
    reply: { pushUrl: string }
  }
  /** `filePath` is the object's name, `size` is in KiB. */
  'POST /api/v3/lesson/presentation/saveOssPath': {
    request: { presentationId: Id; bucket: string; filePath: string; size: number }
  }
}
