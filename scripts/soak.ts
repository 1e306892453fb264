/**
 * npm run soak -- [--minutes=30] [--students=500] [--seed=1] [--faults="ffmpeg killed,calls refused"]: teaches
 * lessons while things fail, and checks that nothing is lost and nothing is left behind. Writes docs/soak.md. The
 * same seed causes the same faults in the same order.
 */
import { mkdir, rm } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import { withRig } from '../test/support/rig'
import { activities, live } from './soak/activities'
import { causeFaults, faults } from './soak/faults'
import { checkLeftovers, checkProcesses, footprintOf } from './soak/leftovers'
import { endLesson, endMeeting, startLesson } from './soak/lesson'
import { checkRecordings, checks } from './soak/losses'
import { mainProcessOf } from './soak/main-process'
import { checkMemory, memoryOf, type LessonMemory } from './soak/memory'
import { attempt, restart } from './soak/recovery'
import { Results } from './soak/results'
import { checkSecrets, collectSecrets } from './soak/secrets'
import { setStage, type Stage } from './soak/stage'

/**
 * Teaches lesson after lesson on one stage while faults are being caused, and gathers every
 * finding in one results object. A lesson runs its activities under faults, stops the faults, and
 * only then checks for losses. After a completed lesson the client's leftovers and memory are
 * measured, while a lesson that throws leads to restarts. Checks on processes, page errors and
 * secrets wait until teaching is over or has run out of time, and the report is written even if
 * the run breaks off.
 */
const { values } = parseArgs({
  options: {
    minutes: { type: 'string', default: '30' },
    students: { type: 'string', default: '500' },
    seed: { type: 'string', default: '1' },
    faults: { type: 'string', default: Object.keys(faults).join() },
  },
})
/**
 * An empty --faults= leaves no kinds, which is a run without faults.
 */
const kinds = values.faults.split(',').filter(Boolean)
const unknown = kinds.filter(kind => !Object.hasOwn(faults, kind))
if (unknown.length > 0) throw new Error(`Unknown faults: ${unknown.join()}`)

const end = Date.now() + Number(values.minutes) * 60_000
const results = new Results()

async function teach(stage: Stage, number: number): Promise<void> {
  results.say(`Lesson ${number} begins`)
  const lesson = await startLesson(stage, number)
  const stopFaults = causeFaults(stage, lesson, kinds)
  // The shuffle draws from the stage's seeded dice, as Math.random would give an order that the
  // seed cannot repeat.
  const order = Object.entries(activities).sort(() => stage.dice.random() - 0.5)
  for (const [name, act] of order) await attempt(stage, lesson, name, act)
  await attempt(stage, lesson, 'recorded meetings', endMeeting)
  await attempt(stage, lesson, 'video lives', live)
  // Has to come before the checks, or a fault could strike while they look for losses.
  await stopFaults()
  for (const [name, check] of Object.entries(checks)) await attempt(stage, lesson, name, check)
  await endLesson(stage, lesson)
  results.count('lessons')
  await checkRecordings(stage, lesson)
}

async function teachAll(stage: Stage): Promise<void> {
  const before = await footprintOf(stage.teacher)
  const memory: LessonMemory[] = []
  let isWarm = false
  const client = () => mainProcessOf(stage.teacher)
  // Two at least, because the second one shows what the first has left behind.
  const goesOn = (number: number) => !stage.isOver && (number <= 2 || Date.now() < end)
  for (let number = 1; goesOn(number); number++) {
    try {
      const startedWith = client()
      await teach(stage, number)
      // The main process was replaced during the lesson, so the counts from before it belong to
      // another process.
      const isPartial = client() !== startedWith
      // A client's first whole lesson loads what later ones use too, with its timers.
      if (!isWarm || isPartial) {
        // Only these two counts get a new baseline. The rest of the footprint is still compared
        // with the one from before the first lesson.
        const { intervals, resources } = await footprintOf(stage.teacher)
        Object.assign(before, { intervals, resources })
      }
      // After a partial lesson the next one renews the baseline too. If the client changes during
      // lesson 3, the counts are taken anew after 3 and 4, and lesson 5 is the first to be
      // compared with an earlier one.
      isWarm = !isPartial
      await checkLeftovers(stage, before)
      memory.push({ size: await memoryOf(stage), client: client() })
    } catch (error) {
      results.problem('Every lesson begins and ends', `lesson ${number}: ${error}`)
      await stage.screen.screenshot(`.cache/soak/lesson-${number}.png`)
      if (stage.isOver) break
      // Waits for both restarts even if one fails, and the loop then goes on with the next lesson.
      const restarts = await Promise.allSettled([restart(stage), stage.student.restart()])
      for (const one of restarts)
        if (one.status === 'rejected') results.say(`The restart failed: ${one.reason}`)
    }
  }
  checkMemory(memory, results)
}

await rm('.cache/soak', { recursive: true, force: true })
await mkdir('.cache/soak', { recursive: true })
let failure: unknown
await withRig(async rig => {
  const stage = await setStage(rig, { seed: Number(values.seed), students: Number(values.students), results })
  const secrets = collectSecrets(stage.log)
  const teaching = teachAll(stage)
  // Counted from the planned end, not from here: with 30 minutes, the time is up 35 minutes after
  // the start. The extra five leave room for the lesson under way.
  const timeUp = sleep(end + 5 * 60_000 - Date.now(), 'time is up')
  if ((await Promise.race([teaching, timeUp])) === 'time is up') {
    results.problem('Every lesson begins and ends', 'the last one took too long')
    // Otherwise the step under way could start a client again that nobody ends.
    stage.isOver = true
    // Gives the lesson under way up to two minutes to wind down before the final checks.
    await Promise.race([teaching, sleep(2 * 60_000)])
  }

  await stage.log.catchUp()
  results.expect('No page throws')
  for (const { pageErrors } of [stage.teacher, stage.student])
    for (const error of pageErrors) results.problem('No page throws', String(error.stack))
  await checkProcesses(stage)
  await checkSecrets(stage, secrets)
}).catch(error => {
  // Kept as a finding, so that the report below is still written.
  failure = error
  results.problem('The run reaches its end', String(error))
})
results.write(
  'docs/soak.md',
  `On ${new Date().toISOString().slice(0, 10)}: ${values.minutes} minutes, ${values.students} students, seed ${values.seed}.`,
)
if (failure) console.error(failure)
// Exits explicitly, because a sleep that lost its race would keep Node running until its timer
// fires.
process.exit(results.hasFailed ? 1 : 0)
