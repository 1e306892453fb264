/** The pens' stroke logs: in memory for the problem that is being answered, and in the database for every problem. */
import { sameId, type Id } from '@/shared/records/id'
import type { StrokeEntry } from '@/shared/records/pens'
import { useStore } from '@/store'
import { lessonDB, type SubjectResult } from './lesson-database'

/** The logs of the store's `currProblem`, by pen serial. Change them with `appendStroke` and `clearPage`. */
export const dpenUserProblemCoordsMap = new Map<string, StrokeEntry[]>()

/** A burst of strokes is saved in one transaction. */
const saveDelay = 250

/** The problem whose logs are in memory. */
let openProblemId: string | undefined
/** The logs with changes that the database lacks, by the log itself, because they may outlive their problem. */
const unsaved = new Map<StrokeEntry[], { problemId: string; penSerial: string }>()
let saveTimer: ReturnType<typeof setTimeout> | undefined

const resultsOf = (problemId: Id) => lessonDB.subjectResult.where('problemId').equals(String(problemId))

/** The saved logs of a problem by pen serial; none if the database fails. */
async function savedLogs(problemId: Id): Promise<Map<string, StrokeEntry[]>> {
  await saveStrokeLogs()
  try {
    return new Map((await resultsOf(problemId).toArray()).map(row => [row.penSerial, row.coords]))
  } catch (error) {
    console.error('subjectResult:', error)
    return new Map()
  }
}

/** Every pen's log of a problem, by pen serial. Never rejects. */
export async function readStrokeLogs(problemId: Id): Promise<ReadonlyMap<string, readonly StrokeEntry[]>> {
  return sameId(problemId, openProblemId) ? dpenUserProblemCoordsMap : savedLogs(problemId)
}

/** A copy of one pen's log, whether the problem is running or over. Never rejects. */
export async function readStrokeLog(problemId: Id, penSerial: string): Promise<StrokeEntry[]> {
  return [...((await readStrokeLogs(problemId)).get(penSerial) ?? [])]
}

/** Takes a problem's logs into memory, with what was written before a restart or an extension. */
export async function openStrokeLogs(problemId: Id): Promise<void> {
  const logs = await savedLogs(problemId)
  dpenUserProblemCoordsMap.clear()
  logs.forEach((log, penSerial) => dpenUserProblemCoordsMap.set(penSerial, log))
  openProblemId = String(problemId)
}

export function closeStrokeLogs(): Promise<void> {
  openProblemId = undefined
  dpenUserProblemCoordsMap.clear()
  return saveStrokeLogs()
}

/** Adds an entry to a pen's log of the running problem. */
export function appendStroke(penSerial: string, entry: StrokeEntry): void {
  if (!openProblemId) return
  const log = dpenUserProblemCoordsMap.get(penSerial) ?? []
  dpenUserProblemCoordsMap.set(penSerial, log)
  log.push(entry)
  unsaved.set(log, { problemId: openProblemId, penSerial })
  saveTimer ??= setTimeout(() => void saveStrokeLogs(), saveDelay)
}

/** Wipes one page of a pen's work on the running problem. */
export function clearPage(penSerial: string, pageSerial: string): void {
  appendStroke(penSerial, { action: 'clear', pageSerial, dt: Date.now(), duration: 0, coords: [] })
}

let saving = Promise.resolve()

/** Resolves once everything appended so far is written. Logs that fail to save are tried again next time. */
export function saveStrokeLogs(): Promise<void> {
  clearTimeout(saveTimer)
  saveTimer = undefined
  return (saving = saving.then(writeUnsaved))
}

async function writeUnsaved(): Promise<void> {
  const batch = [...unsaved]
  if (batch.length === 0) return
  unsaved.clear()
  const owners = useStore().state.device.penUserList
  try {
    await lessonDB.transaction('rw', lessonDB.subjectResult, () =>
      Promise.all(
        batch.map(([coords, { problemId, penSerial }]) => {
          const uid = owners.find(owner => owner.penSerial === penSerial)?.uid ?? ''
          return writeResult({ uid, penSerial, problemId, coords, updateTime: Date.now() })
        }),
      ),
    )
  } catch (error) {
    console.error('subjectResult:', error)
    batch.forEach(([log, owner]) => unsaved.set(log, owner))
  }
}

async function writeResult(result: Omit<SubjectResult, 'id'>): Promise<void> {
  // Only the keys are read: loading every log again would cost as much as writing it.
  const [ofProblem, ofPen] = await Promise.all([
    resultsOf(result.problemId).primaryKeys(),
    lessonDB.subjectResult.where('penSerial').equals(result.penSerial).primaryKeys(),
  ])
  const id = ofProblem.find(key => ofPen.includes(key))
  await lessonDB.subjectResult.put(id === undefined ? result : { ...result, id })
}
