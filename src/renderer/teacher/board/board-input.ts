import type { BoardStroke } from '@/shared/records/board'

/** A stroke, or a piece of one, with the milliseconds that it took. */
export type WrittenStroke = Pick<BoardStroke, 'action' | 'coords'> & { duration: number }

/** With its colour, and the size of the canvas that it was drawn on. */
export type SizedStroke = WrittenStroke & Required<BoardStroke>

/** A way to write on the board: the pointer or the light-sensing board. */
export interface BoardInput {
  /** What is on the canvas but has not been sent. */
  unsent: () => Pick<BoardStroke, 'action' | 'coords'>
  /** Sends that and ends the stroke, because the board or its size is about to change. */
  finish: () => void
}
