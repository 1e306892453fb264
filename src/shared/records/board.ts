import type { PenStates } from '../constants'
import type { Id } from './id'

export interface StrokePoint {
  x: number
  y: number
  w: number
  h: number
  d: 1
  /** Light-sensing board only: 0 pen, 1 eraser; and 1 down, 2 move, 0 up. */
  t?: 0 | 1
  s?: 0 | 1 | 2
}

export interface BoardStroke {
  action: 'write' | 'erase'
  coords: StrokePoint[]
  color: string
  /** The size of the canvas that it was drawn on, which changes with the teacher's window. */
  devwidth?: number
  devheight?: number
}

/** A blackboard of the lesson: its last picture and the strokes since then. */
export interface BoardRecord {
  lessonId: Id
  boardId: Id
  /** The teacher's. Older clients have stored boards without it. */
  identityId?: Id
  devwidth: number
  devheight: number
  coords: BoardStroke[]
  /** A data URL, so that it needs no connection. */
  cover?: string
  /** Milliseconds since the epoch. */
  createtime: number
  hasDrawn: boolean
}

/** A light-sensing board that is connected. */
export interface ConnectedBoard {
  serialnumber: string
}

/** A batch of touches on a light-sensing board, in the board's own units. */
export interface PaintData {
  dev_width: number
  dev_height: number
  frames: {
    /** Contact: one id per pen or finger, position, size, and 1 down, 2 move, 0 up. */
    pt: { id: number; x: number; y: number; w: number; h: number; s: 0 | 1 | 2 }
    /** 0 pen, 1 eraser. */
    t: 0 | 1
    ts?: number
  }[][]
}

/** A student of the digital-pen view. */
export interface PenMember {
  uid: Id
  identityId?: Id
  name?: string
  avatar?: string
  schoolNumber?: string
  role?: string | number
  joined?: boolean
  video?: boolean
  audio?: boolean
  /** Serial number of the student's pen, if known. */
  penSerial?: string | null
  /** All pens that the student has had for the problem on show, the latest last. */
  penSerials?: string[]
  state?: PenStates
}

/** The printed page behind the strokes, or why there is none. */
export type PaperImage =
  | 'UNKNOWN'
  | 'FAILED'
  | {
      httpURL: string
      /** 3 for A3, anything else A4. */
      pageType: number
      base64String?: string
    }
