import type { Id } from '../records/id'
import type { HeartbeatRecord, QualityEventLog } from '../records/live-reports'
import type { StreamDefinitions } from '../records/student'

/** 1 sound only, 2 video. */
export type LiveType = 1 | 2

/** Where the engine pushes. The address is signed: never log it. */
export interface PushRecord {
  stream: string
  pushUrl: string
}

export interface EngineParams {
  appId: string
  appToken: string
}

/** The school's logo, and its box on the canvas. */
export type LiveWatermark = {
  imageWatermark?: { url: string; width: number; height: number; offset_x: number; offset_y: number }
}

export interface Endpoints {
  'GET /api/v3/lesson/live/new/get-params': {
    /** Whether a light-sensing board is connected. */
    request: { boardId: boolean }
    reply: EngineParams & { watermark?: LiveWatermark | null; noPermissionMessage?: string }
    refusal: { noPermissionMessage?: string } | null
  }
  'GET /api/v3/lesson/live/new/get-params-after-class': { reply: EngineParams }
  'POST /api/v3/lesson/live/new/push-url': { request: { liveType: LiveType }; reply: PushRecord }
  /** Without `wsPush` the live is only recorded, and the class is not told. */
  'POST /api/v3/lesson/live/new/start-live': {
    request: { liveType: LiveType; wsPush: boolean } & Partial<PushRecord>
    reply: { liveId: Id }
  }
  'POST /api/v3/lesson/live/new/stop-live': { request: { liveId: Id } }
  /** Shows the class what an outside tool pushes. */
  'POST /api/v3/lesson/live/use-live-push-url': {
    request: { mode: 3; roomCode: string } | { mode: 4; pushUrl: string }
    reply: { liveId: Id }
  }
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
  /** An address for the director's broadcast, or without `liveCasterId` for a meeting's relay into the playback. */
  'POST /api/v3/lesson/live/create-rtmp': {
    request: { liveCasterId?: Id } | undefined
    reply: { liveId: Id; rtmpUrl: string }
  }
  /** Ends an outside tool's or the director's broadcast, or with `noPush` a meeting's relay, of which the class is not told. */
  'POST /api/v3/lesson/live/stop-live': { request: { liveId: Id; noPush?: boolean } }
  'POST /video-log/heartbeat/': { request: { heart_data: HeartbeatRecord[] } }
  'POST /video-log/log/unified/': { request: { data: QualityEventLog; ts_ms: number } }
}
