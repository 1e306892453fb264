/*
 * Holds the initial state of the boards and pens and the mutations that change it. Nearly all of
 * these are built from pairs of mutation and field name; only the list of connected boards has its
 * own.
 */
import type { BoardRecord, ConnectedBoard, PaintData } from '@/shared/records/board'
import { setters } from '../setters'

export interface BoardState {
  boards: BoardRecord[]
  /** The blackboard fills the window. */
  boardFull: boolean
  lineWidth: number
  eraseWidth: number
  /** Name of a pen colour. */
  fillStyle: string
  paintSettings: Record<string, unknown> | null
  /** Light-sensing boards that are connected, their last strokes and their last button. */
  connectPaint: ConnectedBoard[]
  paintData: PaintData | null
  paintEventMsg: { event: number } | null
}

/**
 * A function, so that each call returns new lists and no two stores share them.
 */
export const boardState = (): BoardState => ({
  boards: [],
  boardFull: true,
  lineWidth: 4,
  eraseWidth: 60,
  fillStyle: 'black',
  paintSettings: null,
  connectPaint: [],
  paintData: null,
  paintEventMsg: null,
})

export const boardMutations = {
  ...setters<BoardState>()({
    setBoards: 'boards',
    setBoardFull: 'boardFull',
    setLineWidth: 'lineWidth',
    setEraseWidth: 'eraseWidth',
    setFillStyle: 'fillStyle',
    setPaintSettings: 'paintSettings',
    setPaintData: 'paintData',
    setPaintEventMsg: 'paintEventMsg',
  }),
  // Copies the list, so later changes to the caller's array do not reach the state; no payload
  // empties it.
  setConnectPaint(state: BoardState, boards?: ConnectedBoard[] | null) {
    state.connectPaint = [...(boards ?? [])]
  },
}
