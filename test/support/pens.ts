import type { StrokeEntry } from '@/shared/records/pens'
import { freePort } from '../../scripts/launch'
import { simulatedDevices } from '../../scripts/simulated-devices'
import type { Command, CommandName } from '../../stand-ins/pens/pens'
import type { ClientUnderTest } from './client'
import type { Lesson } from './lesson'
import { pageStore } from './page-store'
import type { Rig } from './rig'
import { waitFor } from './waiting'

/** The seeded lesson with digital pens. Pen 1 belongs to the first of `students`, and so on up to 60. */
export const penLesson = {
  inviteCode: 'PEN42',
  teacher: '顾书宁',
  students: ['王梓涵', '李沐阳', '张雨桐', '刘子墨', '陈思远', '杨若曦'],
}

/** A filled square about the page's pixel (100, 100), because a single line of one pixel is half transparent. */
export const blot = [494, 496, 498, 500, 502, 504, 506, 508, 510].flatMap(y =>
  [480, 520].map(x => ({ x, y })),
)

export interface PenLesson extends Lesson {
  /** Tells the simulated pens what to do, as soon as the client has started them. */
  pens: (name: CommandName, command: Command) => Promise<void>
}

/** A client with simulated pens that presents `penLesson`. */
export async function inPenLesson(rig: Rig): Promise<ClientUnderTest & PenLesson> {
  const port = await freePort()
  const client = await rig.inLesson({
    as: penLesson.teacher,
    inviteCode: penLesson.inviteCode,
    env: { ...simulatedDevices(), SIMULATED_PENS_PORT: String(port) },
  })

  async function pens(name: CommandName, command: Command): Promise<void> {
    const post = (name: CommandName, command: Command) =>
      fetch(`http://127.0.0.1:${port}/${name}`, { method: 'POST', body: JSON.stringify(command) })
    await waitFor(async () => (await post('connect', { pens: [] }).catch(() => undefined))?.ok, 'the pens')
    const reply = await post(name, command)
    if (!reply.ok) throw new Error(`The pens refused "${name}": ${await reply.text()}`)
  }
  await pens('connect', { pens: [] })
  return Object.assign(client, { pens })
}

/** Waits until the pens answer a problem, and returns its id. What they write before that is not recorded. */
export const penProblem = ({ page }: ClientUnderTest): Promise<string> =>
  waitFor(
    () => page.evaluate<string | undefined>(`${pageStore}.then(({ state }) => state.device.currProblem?.id)`),
    'a problem for the pens',
  )

/** The points of each stroke on a problem that is in the client's database, by pen serial. */
export const savedStrokes = ({ page }: ClientUnderTest, problemId: string) =>
  page.evaluate(async problemId => {
    const results: { penSerial: string; coords: StrokeEntry[] }[] = []
    const batches: { entries: { penSerial: string; position: number; entry: StrokeEntry }[] }[] = []
    // The journal first: it is deleted only after the records have been written.
    for (const [database, table, rows] of [
      ['StrokeJournal', 'batches', batches],
      ['LessonDatabase', 'subjectResult', results],
    ] as [string, string, unknown[]][]) {
      const opening = indexedDB.open(database)
      await new Promise(resolve => (opening.onsuccess = resolve))
      const reading = opening.result
        .transaction(table)
        .objectStore(table)
        .index('problemId')
        .getAll(problemId)
      await new Promise(resolve => (reading.onsuccess = resolve))
      opening.result.close()
      rows.push(...(reading.result as unknown[]))
    }
    const saved = Object.fromEntries(
      results.map(row => [row.penSerial, row.coords.map(({ coords }) => coords)]),
    )
    for (const { penSerial, position, entry } of batches.flatMap(batch => batch.entries))
      (saved[penSerial] ??= [])[position] = entry.coords
    return saved
  }, problemId)
