import { readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { ClientUnderTest } from '../../test/support/client'
import { crash } from '../../test/support/crash'
import { mainProcessOf, runningProcesses } from './main-process'
import type { RunningLesson, Stage } from './stage'

type Fault = (stage: Stage, lesson: RunningLesson) => unknown

/** Once, as the first lesson begins. Later it would cut the comparison of the client's memory short. */
const teacherKilled = "teacher's page killed"
const studentKilled = "student's page killed"

/** Only the clients: a simulated student does not repeat a call. */
const fromClients = { agent: 'Mozilla' }

export const faults: Record<string, Fault> = {
  'every socket cut': ({ rig }, { lessonId }) => rig.school.control('cut', { lessonId }),
  'calls refused': ({ rig }) => rig.school.fail('/*', { status: 500, times: 5, ...fromClients }),
  'calls cut off': ({ rig }) => rig.school.fail('/*', { drop: true, times: 5, ...fromClients }),
  'calls that hang': ({ rig }) => rig.school.fail('/*', { delayMs: 15_000, times: 3, ...fromClients }),
  'add-in killed': ({ addin }) => addin.kill(),
  'ffmpeg killed': ({ teacher }) => ffmpegOf(teacher).forEach(pid => process.kill(pid, 'SIGKILL')),
  [studentKilled]: ({ student }) => crash(student.page),
  [teacherKilled]: ({ teacher }) => crash(teacher.page),
}

/** In how many seconds a recording starts anew. */
export const recordingStart = 8
/** How many seconds a recording may lose: it starts anew, also when the lesson's socket is back. */
const losses: Record<string, number> = {
  'ffmpeg killed': recordingStart,
  'every socket cut': recordingStart,
  [teacherKilled]: 40,
}
/** How much longer a killed page may take to return if calls fail just then. */
const delays: Record<string, number> = { 'calls refused': 5, 'calls cut off': 5, 'calls that hang': 15 }

/** Causes one fault after the other, each kind once before any comes again, until the returned function is called. */
export function causeFaults(stage: Stage, lesson: RunningLesson, kinds: string[]): () => Promise<void> {
  const { faultDice: dice, results } = stage
  const stopped = new AbortController()
  const possible = kinds.filter(kind => kind !== teacherKilled)
  let waiting = kinds.filter(kind => lesson.isFirst && kind === teacherKilled)

  async function run(): Promise<void> {
    let last = { kind: '', at: 0 }
    while (waiting.length + possible.length > 0) {
      const pause = waiting.includes(teacherKilled) ? 3000 : dice.between([15_000, 40_000])
      do await sleep(pause, undefined, { signal: stopped.signal })
      while (lesson.isSpared)
      if (waiting.length === 0) waiting = possible
      const kind = dice.pick(waiting)
      waiting = waiting.filter(each => each !== kind)
      results.fault(kind)
      const isReturning = last.kind === teacherKilled && Date.now() - last.at < 20_000
      if (lesson.recording.to === 0)
        lesson.recording.gaps += (losses[kind] ?? 0) + (isReturning ? (delays[kind] ?? 0) : 0)
      last = { kind, at: Date.now() }
      try {
        await faults[kind]!(stage, lesson)
      } catch (error) {
        results.say(`Not possible now: ${error}`) // for instance while the client starts again
      }
    }
  }
  const running = run().catch(error => {
    if (!stopped.signal.aborted) throw error
  })
  return () => {
    stopped.abort()
    return running
  }
}

/** The process ids of the ffmpegs that the client runs. */
export function ffmpegOf(client: ClientUnderTest): number[] {
  const main = mainProcessOf(client)
  return runningProcesses()
    .filter(({ pid, command }) => /^\S*ffmpeg /.test(command) && parentOf(pid) === main)
    .map(({ pid }) => pid)
}

function parentOf(pid: number): number | undefined {
  try {
    return Number(/^PPid:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))![1])
  } catch {
    return undefined // it has just ended
  }
}
