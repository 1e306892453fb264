import type { StrokeEntry } from '@/shared/records/pens'
import { freePort } from '../../scripts/launch'
import { simulatedDevices } from '../../scripts/simulated-devices'
import type { Command, CommandName } from '../../stand-ins/pens/pens'
import type { ClientUnderTest } from './client'
import type { Lesson } from './lesson'
import { pageStore } from './page-store'
import type { Rig, SignInOptions } from './rig'
import { waitFor } from './waiting'

/** The seeded lesson with digital pens. Pen 1 belongs to the first of `students`, and so on up to 60. */
export const penLesson = {
  inviteCode: 'PEN42',
  teacher: '顾书宁',
  students: ['王梓涵', '李沐阳', '张雨桐', '刘子墨', '陈思远', '杨若曦'],
}

export interface PenLesson extends Lesson {
  /** Tells the simulated pens what to do, as soon as the client has started them. */
  pens: (name: CommandName, command: Command) => Promise<void>
}

/** A client with simulated pens that presents `penLesson`. */
export async function inPenLesson(
  rig: Rig,
  options: SignInOptions = {},
): Promise<ClientUnderTest & PenLesson> {
  const port = await freePort()
  const env = { ...simulatedDevices(), SIMULATED_PENS_PORT: String(port), ...options.env }
  const client = await rig.inLesson({
    as: penLesson.teacher,
    inviteCode: penLesson.inviteCode,
    ...options,
    env,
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
    const opening = indexedDB.open('LessonDatabase')
    await new Promise(resolve => (opening.onsuccess = resolve))
    const table = opening.result.transaction('subjectResult').objectStore('subjectResult')
    const reading = table.index('problemId').getAll(problemId)
    await new Promise(resolve => (reading.onsuccess = resolve))
    opening.result.close()
    const rows = reading.result as { penSerial: string; coords: StrokeEntry[] }[]
    return Object.fromEntries(rows.map(row => [row.penSerial, row.coords.map(({ coords }) => coords)]))
  }, problemId)
