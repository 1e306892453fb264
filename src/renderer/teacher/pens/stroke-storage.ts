/**
 * Stroke logs on disk. A `subjectResult` record holds a pen's whole log, and rewriting sixty of them for every few
 * strokes would stall the page. So new strokes go into a journal, which is folded into the records afterwards.
 * Every function rejects if a database fails.
 */
import type { Id } from '@/shared/records/id'
import type { PenOwner, StrokeEntry } from '@/shared/records/pens'
import { Dexie, type EntityTable } from 'dexie'
import { lessonDB } from './lesson-database'

/** By pen serial. */
export type StrokeLogs = Map<string, StrokeEntry[]>

export interface JournalEntry {
  penSerial: string
  /** The index in the pen's log, so that applying an entry twice changes nothing. */
  position: number
  entry: StrokeEntry
}

export interface JournalBatch {
  id: number
  problemId: string
  entries: JournalEntry[]
}

/** Who had which pen while a problem was answered. */
interface ProblemWriters {
  problemId: string
  writers: PenOwner[]
}

const journal = new Dexie('StrokeJournal') as Dexie & {
  batches: EntityTable<JournalBatch, 'id'>
  writers: EntityTable<ProblemWriters, 'problemId'>
}
journal.version(2).stores({ batches: '++id, problemId', writers: 'problemId' })

const batchesOf = (problemId: string) => journal.batches.where('problemId').equals(problemId)
const resultsOf = (problemId: string) => lessonDB.subjectResult.where('problemId').equals(problemId)

export const addToJournal = (problemId: string, entries: JournalEntry[]) =>
  journal.batches.add({ problemId, entries })

/** The records with the journal applied. `isFolded` is false if the journal had anything. */
export async function loadLogs(problemId: string): Promise<{ logs: StrokeLogs; isFolded: boolean }> {
  const [results, batches] = await Promise.all([
    resultsOf(problemId).toArray(),
    batchesOf(problemId).toArray(),
  ])
  const logs: StrokeLogs = new Map(results.map(row => [row.penSerial, row.coords]))
  for (const { penSerial, position, entry } of batches.flatMap(batch => batch.entries)) {
    const log = logs.get(penSerial) ?? []
    logs.set(penSerial, log)
    log.splice(position, 1, entry)
  }
  return { logs, isFolded: batches.length === 0 }
}

/** Writes a problem's complete logs as its records, one at a time so that frames get through, and drops its journal. */
export async function foldJournal(problemId: string, logs: StrokeLogs, uids: Map<string, Id>): Promise<void> {
  const ids = new Set(await resultsOf(problemId).primaryKeys())
  for (const [penSerial, coords] of logs) {
    const ofPen = await lessonDB.subjectResult.where('penSerial').equals(penSerial).primaryKeys()
    const id = ofPen.find(key => ids.has(key))
    const result = { uid: uids.get(penSerial) ?? '', penSerial, problemId, coords, updateTime: Date.now() }
    await lessonDB.subjectResult.put(id === undefined ? result : { ...result, id })
  }
  await batchesOf(problemId).delete()
}

export const saveWriters = (problemId: string, writers: PenOwner[]) =>
  journal.writers.put({ problemId, writers })

export const readWriters = async (problemId: string): Promise<PenOwner[]> =>
  (await journal.writers.get(problemId))?.writers ?? []
