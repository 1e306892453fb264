import type { Id } from './id'

/** Says that a student was watching at the time `ts`. */
export interface HeartbeatRecord {
  ts: number
  /** Seconds between two records. */
  i: number
  et: 'heartbeat'
  /** Platform, and kind of live. */
  p: string
  t: string
  /** User and course. */
  u: Id
  c: Id
  classroomid: Id
  lesson_id?: Id
  /** The live's id, and the name of what is being played. */
  v?: Id
  n: string
  lob: 'lmr'
  cp: number
  fp: number
  tp: number
  d: number
  pg: number
  sp: number
  sq: number
}

export type QualityEvent = 'error' | 'stalled' | 'waiting'

/** Says that a student's playback was disturbed. */
export interface QualityEventLog {
  u: Id
  lessonid: Id
  ua: string
  liveurl: string
  net: 'wifi'
  p: string
  lob: 'lmr'
  n: 'sjy'
  t: 'live-audio' | 'live-video'
  et: QualityEvent
}
