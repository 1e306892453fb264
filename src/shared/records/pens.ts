import type { Id } from './id'

/** A point on dot-matrix paper, in pen units. Five of them make one pixel of a board. */
export interface PenPoint {
  x: number
  y: number
}

/** An entry of a pen's stroke log: a stroke on a page, or the wiping of that page. */
export interface StrokeEntry {
  action: 'write' | 'clear'
  /** The page's dot-matrix address. */
  pageSerial: string
  /** Milliseconds since the epoch. */
  dt: number
  /** Milliseconds. */
  duration: number
  coords: PenPoint[]
}

/** A comment stroke of the teacher, in the board's pixels. `w` and `h` equal the line width. */
export interface CommentLines {
  /** A name of the pen colour table. */
  color: string
  lineWidth: number
  coords: { x: number; y: number; w: number; h: number }[]
}

/** A student and the pen that the school has given them. */
export interface PenOwner {
  /** The student's identity id. */
  uid: Id
  name: string
  role: number
  penSerial: string
}

/** The four columns of the answer card, for options and for emoji. */
export const cardLabels = ['A', 'B', 'C', 'D'] as const
export type CardLabel = (typeof cardLabels)[number]

/** The events of `DigitalPenSdk`. */
export type PenEventName = 'getPen' | 'penWrite' | 'penConnect' | 'penDisConnect' | 'penUp' | 'penDown'

type PenEvent = 'getPen' | 'write' | 'connect' | 'disConnect' | 'penUp' | 'penDown'

/** A report of the pen SDK. A "write" has the page and the point. */
export interface PenReport extends Partial<PenPoint> {
  event: PenEvent
  penSerial: string
  pageSerial?: string
}
