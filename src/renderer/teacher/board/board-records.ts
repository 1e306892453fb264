/** The lesson's boards in the store. A cover's upload outlives the page, so nothing here belongs to it. */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { uploadCapture } from '@/renderer/features/board/use-canvas-sharing'
import type { BoardRecord, BoardStroke } from '@/shared/records/board'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { markRaw } from 'vue'
import { readBoards, saveBoard, saveStroke } from './board-storage'

/** Counts captures and clears, so that they can be put in order. */
let revision = 0
/** By board id: the revision that its record shows. The upload of an earlier capture is out of date. */
const appliedRevisions = new Map<string, number>()

export const findBoard = (boardId: Id | undefined): BoardRecord | undefined =>
  useStore().state.boards.find(board => sameId(board.boardId, boardId))

// Records are replaced whole and kept raw: thousands of reactive points would slow every stroke down.

export function addBoard(record: BoardRecord): void {
  const { state, dispatch } = useStore()
  dispatch('setBoards', [...state.boards, markRaw(record)])
  saveBoard(record)
}

/** Tells a teacher's boards in a lesson from others. A colleague may have used this computer for the same lesson. */
export const isOwn = (lessonId: Id, teacher: Id | undefined) => (board: BoardRecord) =>
  sameId(board.lessonId, lessonId) && (!board.identityId || sameId(board.identityId, teacher))

/** Brings back the teacher's boards from before a restart. */
export async function restoreBoards(lessonId: Id, teacher: Id | undefined): Promise<void> {
  const stored = (await readBoards(lessonId)).filter(isOwn(lessonId, teacher))
  const { state, dispatch } = useStore()
  const missing = stored.filter(({ boardId }) => !findBoard(boardId))
  if (missing.length > 0) dispatch('setBoards', [...missing.map(board => markRaw(board)), ...state.boards])
}

function changeBoard(boardId: Id, change: (record: BoardRecord) => Partial<BoardRecord>): void {
  const { state, dispatch } = useStore()
  const changed = (board: BoardRecord) => markRaw({ ...board, ...change(board) })
  dispatch(
    'setBoards',
    state.boards.map(board => (sameId(board.boardId, boardId) ? changed(board) : board)),
  )
}

function replaceBoard(boardId: Id, change: (record: BoardRecord) => Partial<BoardRecord>): void {
  changeBoard(boardId, change)
  const record = findBoard(boardId)
  if (record) saveBoard(record)
}

export function addStroke(boardId: Id, stroke: BoardStroke): void {
  changeBoard(boardId, ({ coords }) => ({ hasDrawn: true, coords: [...coords, stroke] }))
  saveStroke(boardId, stroke)
}

export function clearBoard(boardId: Id): void {
  appliedRevisions.set(String(boardId), ++revision)
  replaceBoard(boardId, () => ({ hasDrawn: false, cover: '', coords: [] }))
}

/**
 * Makes the canvas, which must show all of the board, its cover. Strokes that are drawn during the upload stay in
 * the record; if the upload fails, all do.
 */
export async function updateCover(boardId: Id, canvas: HTMLCanvasElement): Promise<void> {
  const record = findBoard(boardId)
  if (!record) return
  const captured = ++revision
  const inPicture = new Set(record.coords)
  const cover = canvas.toDataURL('image/png')
  const url = await uploadCapture(cover).catch(() => undefined)
  if (!url || captured < (appliedRevisions.get(String(boardId)) ?? 0)) return
  appliedRevisions.set(String(boardId), captured)
  replaceBoard(boardId, ({ coords }) => ({ cover, coords: coords.filter(stroke => !inPicture.has(stroke)) }))
  await saveCover(record, url)
}

async function saveCover({ lessonId, boardId }: BoardRecord, url: string): Promise<void> {
  const proxyData = { lessonid: lessonId, boardid: boardId, url, localdt: Date.now() }
  const reply = await callService('POST', API.teacher.save_board_cover, { boardId, proxyData })
  if (!reply.ok) console.error('[saveCover] exception:%s', reply.message)
}
