/** The pens' stroke logs: in memory for the problem that is being answered, and on disk for every problem. */
import { createQueue } from '@/renderer/common/queue'
import { serviceNow } from '@/renderer/common/service-time'
import { sameId, type Id } from '@/shared/records/id'
import type { StrokeEntry } from '@/shared/records/pens'
import { useStore } from '@/store'
import { addToJournal, foldJournal, loadLogs, type JournalEntry, type StrokeLogs } from './stroke-storage'

/** The logs of the store's `currProblem`, by pen serial. Change them with `appendStroke` and `clearPage`. */
export const dpenUserProblemCoordsMap: StrokeLogs = new Map()

/** A burst of strokes is saved in one transaction. */
const saveDelay = 250

/** The problem that is being answered. */
let openProblemId: string | undefined
/** The closed problem that was read last. Each of its boards asks for it again and again. */
let lastRead: { problemId: string; logs: Promise<StrokeLogs> } | undefined
/** What the disk lacks, by problem id. */
const unsaved = new Map<string, JournalEntry[]>()
let saveTimer: ReturnType<typeof setTimeout> | undefined
const onDisk = createQueue()

function fold(problemId: string, logs: StrokeLogs): void {
  const { penUserList } = useStore().state.device
  const uids = new Map(penUserList.flatMap(({ penSerials = [], uid }) => penSerials.map(pen => [pen, uid])))
  void onDisk(() => foldJournal(problemId, logs, uids))
}

/** None if the database fails. */
async function load(problemId: string): Promise<StrokeLogs> {
  await saveStrokeLogs()
  try {
    const { logs, isFolded } = await loadLogs(problemId)
    // The client was closed while this problem was running.
    if (!isFolded) fold(problemId, logs)
    return logs
  } catch (error) {
    console.error('subjectResult:', error)
    lastRead = undefined
    return new Map()
  }
}

function savedLogs(problemId: string): Promise<StrokeLogs> {
  if (lastRead?.problemId !== problemId) lastRead = { problemId, logs: load(problemId) }
  return lastRead.logs
}

/** Every pen's log of a problem, by pen serial. Never rejects. */
export async function readStrokeLogs(problemId: Id): Promise<ReadonlyMap<string, readonly StrokeEntry[]>> {
  // A copy, because the problem may end, which empties the map, before the caller gets to read it.
  return sameId(problemId, openProblemId) ? new Map(dpenUserProblemCoordsMap) : savedLogs(String(problemId))
}

/** A copy of one pen's log, whether the problem is running or over. Never rejects. */
export async function readStrokeLog(problemId: Id, penSerial: string): Promise<StrokeEntry[]> {
  return [...((await readStrokeLogs(problemId)).get(penSerial) ?? [])]
}

/** Takes a problem's logs into memory, with what was written before a restart or an extension. */
export async function openStrokeLogs(problemId: Id): Promise<void> {
  const logs = await savedLogs(String(problemId))
  dpenUserProblemCoordsMap.clear()
  logs.forEach((log, penSerial) => dpenUserProblemCoordsMap.set(penSerial, log))
  openProblemId = String(problemId)
}

/** Resolves once everything is on disk. */
export async function closeStrokeLogs(): Promise<void> {
  const saved = saveStrokeLogs()
  if (openProblemId) {
    const logs = new Map(dpenUserProblemCoordsMap)
    lastRead = { problemId: openProblemId, logs: Promise.resolve(logs) }
    fold(openProblemId, logs)
  }
  openProblemId = undefined
  dpenUserProblemCoordsMap.clear()
  await saved
}

/** Adds an entry to a pen's log of the running problem. */
export function appendStroke(penSerial: string, entry: StrokeEntry): void {
  if (!openProblemId) return
  const log = dpenUserProblemCoordsMap.get(penSerial) ?? []
  dpenUserProblemCoordsMap.set(penSerial, log)
  const entries = unsaved.get(openProblemId) ?? []
  unsaved.set(openProblemId, entries)
  entries.push({ penSerial, position: log.length, entry })
  log.push(entry)
  saveTimer ??= setTimeout(() => void saveStrokeLogs(), saveDelay)
}

/** Wipes one page of a pen's work on the running problem. */
export function clearPage(penSerial: string, pageSerial: string): void {
  appendStroke(penSerial, { action: 'clear', pageSerial, dt: serviceNow(), duration: 0, coords: [] })
}

/** Resolves once everything appended so far is written. What fails to save is tried again next time. */
export async function saveStrokeLogs(): Promise<void> {
  clearTimeout(saveTimer)
  saveTimer = undefined
  await onDisk(async () => {
    for (const [problemId, entries] of [...unsaved]) {
      const batch = [...entries]
      await addToJournal(problemId, batch)
      entries.splice(0, batch.length)
      if (entries.length === 0) unsaved.delete(problemId)
    }
  })
}
