/**
 * The blackboards on disk, so that the teacher has them back after a restart. Each stroke has a row of its own, because
 * writing a full board anew for every stroke would stall the page. Failures are only logged.
 */
import { createQueue } from '@/renderer/common/queue'
import type { BoardRecord, BoardStroke } from '@/shared/records/board'
import type { Id } from '@/shared/records/id'
import { Dexie, type EntityTable } from 'dexie'

/** The ids as text, because lookups match exactly. */
interface StoredBoard {
  id: string
  lesson: string
  record: BoardRecord
}

interface StoredStroke {
  id: number
  board: string
  stroke: BoardStroke
}

/** A lesson that is over is not opened again. */
const maxAge = 24 * 3_600_000

const database = new Dexie('Boards', { cache: 'disabled' }) as Dexie & {
  boards: EntityTable<StoredBoard, 'id'>
  strokes: EntityTable<StoredStroke, 'id'>
}
database.version(1).stores({ boards: 'id, lesson, record.createtime', strokes: '++id, board' })

const inOrder = createQueue()

/** Replaces what is stored of the board. */
export function saveBoard({ coords, ...record }: BoardRecord): void {
  const id = String(record.boardId)
  const replace = async () => {
    await database.boards.put({ id, lesson: String(record.lessonId), record: { ...record, coords: [] } })
    await database.strokes.where('board').equals(id).delete()
    await database.strokes.bulkAdd(coords.map(stroke => ({ board: id, stroke })))
  }
  void inOrder(() => database.transaction('rw', database.boards, database.strokes, replace))
}

export function saveStroke(boardId: Id, stroke: BoardStroke): void {
  void inOrder(() => database.strokes.add({ board: String(boardId), stroke }))
}

/** The lesson's boards in the order of their creation. Old ones of all lessons are deleted. */
export async function readBoards(lessonId: Id): Promise<BoardRecord[]> {
  let found: BoardRecord[] = []
  await inOrder(async () => {
    // By the index: the covers of a lesson can take 60 MB.
    const isOld = database.boards.where('record.createtime').below(Date.now() - maxAge)
    const old = await isOld.primaryKeys()
    await database.strokes.where('board').anyOf(old).delete()
    await database.boards.bulkDelete(old)

    const boards = await database.boards.where('lesson').equals(String(lessonId)).toArray()
    const records = boards.map(async ({ id, record }) => {
      const coords = (await database.strokes.where('board').equals(id).toArray()).map(({ stroke }) => stroke)
      return { ...record, coords, hasDrawn: record.hasDrawn || coords.length > 0 }
    })
    found = (await Promise.all(records)).sort((one, other) => one.createtime - other.createtime)
  })
  return found
}
