import type { Page } from 'playwright-core'
import { Dice } from '../../service/areas/simulated-class/dice'
import type { AddinUnderTest } from '../../test/support/addin'
import type { ClientUnderTest } from '../../test/support/client'
import type { Lesson } from '../../test/support/lesson'
import { cameraArgs } from '../../test/support/media'
import type { Rig } from '../../test/support/rig'
import type { Screen } from '../../test/support/screen'
import { inspectable } from './main-process'
import type { Results } from './results'
import { ServiceLog } from './service-log'

export const people = { teacher: '林晓燕', student: '王梓涵' }

/** Everybody and everything that the lessons need. It stays from the first lesson to the last. */
export interface Stage {
  rig: Rig
  screen: Screen
  dice: Dice
  /** Apart, so that the faults come in the same order whatever the steps do. */
  faultDice: Dice
  log: ServiceLog
  results: Results
  teacher: ClientUnderTest
  student: ClientUnderTest
  addin: AddinUnderTest
  /** In each lesson, with the one who uses the real client. */
  students: number
  /** The time is up: no step begins any more. */
  isOver: boolean
}

/** What was done in a lesson, to be compared with what the service has in the end. */
export interface RunningLesson extends Lesson {
  title: string
  isFirst: boolean
  /** No new fault comes: a step has its last attempt. */
  isSpared: boolean
  classroom: string
  /** The results that the real client has sent, by problem id. */
  answers: Map<string, string[]>
  /** Where each line on the blackboard begins, which is different for all. */
  strokes: { x: number; y: number; page: Page }[]
  /** The student's posts, each of them a draft before. */
  posts: string[]
  /**
   * `gaps`: how many seconds may be missing after faults, and at the ends. `pushes`: how many it took; the live after
   * it adds its own.
   */
  recording: { from: number; to: number; gaps: number; pushes?: number }
}

interface Options {
  seed: number
  students: number
  results: Results
}

export async function setStage(rig: Rig, { seed, students, results }: Options): Promise<Stage> {
  const log = new ServiceLog(rig.school)
  rig.onStop(() => log.close())
  // Before the screen, so that the student's window is not in the teacher's way.
  const student = await rig.signedIn({ as: people.student })
  const screen = await rig.screen('1366x768')
  const teacher = await rig.signedIn({
    as: people.teacher,
    args: await cameraArgs('red'),
    env: await inspectable(),
  })
  const addin = await rig.addin(teacher)
  return {
    rig,
    screen,
    dice: new Dice(seed),
    faultDice: new Dice(seed),
    log,
    results,
    teacher,
    student,
    addin,
    students,
    isOver: false,
  }
}
