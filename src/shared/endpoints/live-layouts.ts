import type { LiveLayout } from '../records/live'

/** What a teacher last saved for their live broadcasts. */
export interface LiveTemplate {
  /** 1 Smooth, 2 HD, 3 UltraHD. */
  videoQuality?: number
  /** The recording is not offered for playback. */
  videoAutoHidden?: boolean
  /** By the layout's `index`. */
  layout?: Partial<Record<string, LiveLayout>> | null
  /** The address of the teacher's own background picture. */
  background?: string | null
  /** The index of the layout that was saved last. Compare it as text. */
  recordMode?: string | number
}

export interface Endpoints {
  'GET /api/v3/lesson/live/config': { reply: LiveTemplate | null }
  /** Fields and layouts that are left out stay as they are. */
  'POST /api/v3/lesson/live/config': { request: LiveTemplate }
}
