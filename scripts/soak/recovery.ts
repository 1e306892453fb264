/*
 * Carries lesson steps through crashes and cut connections. Each try first brings both clients and
 * the add-in back into the lesson, then takes the step; the last try also replaces the teacher's
 * client beforehand. Failures end up as counts, pictures and problems in the stage's results,
 * while `lesson` carries the sparing flag and the seconds that its recording may lack. The clients
 * are mended before the add-in, which is waited on until it reports the same lesson.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { ClientUnderTest } from '../../test/support/client'
import { waitFor } from '../../test/support/waiting'
import type { Activity } from './activities'
import { recordingStart } from './faults'
import { watchPage } from './leftovers'
import { enterAgain, isPresenting, joinLesson } from './lesson'
import { mainProcessOf } from './main-process'
import type { RunningLesson, Stage } from './stage'

/**
 * Also the key of the check: `expect` and `problem` must get the same text to meet in one row.
 */
const stepsWork = 'Every step works, at the latest when a new client repeats it'
const maxAttempts = 3

/**
 * Takes a step of a lesson. If it fails, everybody gets back into the lesson as they would in a classroom, and
 * tries again. Never rejects.
 */
export async function attempt(
  stage: Stage,
  lesson: RunningLesson,
  name: string,
  step: Activity,
): Promise<void> {
  const { results, screen, student } = stage
  results.expect(stepsWork)
  results.say(name)
  for (let attempt = 1; attempt <= maxAttempts && !stage.isOver; attempt++) {
    // Set anew on every try, so a flag left true by a last try falls back to false when the next
    // step begins.
    lesson.isSpared = attempt === maxAttempts
    try {
      const begin = Date.now()
      if (attempt === maxAttempts) {
        results.count(`steps that needed a new client: ${name}`)
        await restart(stage)
      }
      await getReady(stage, lesson)
      // `begin` lies before the restart, so the allowance covers that too: 12.3 seconds until
      // everybody is ready add 13 plus `recordingStart`.
      if (attempt === maxAttempts && lesson.recording.to === 0)
        lesson.recording.gaps += Math.ceil((Date.now() - begin) / 1000) + recordingStart
      await step(stage, lesson)
      return results.count(name)
    } catch (error) {
      const reason = String(error).split('\n').slice(0, 5).join(' ')
      results.say(`${name}, attempt ${attempt}: ${reason}`)
      results.count('steps that had to be repeated')
      const picture = `.cache/soak/${Date.now()}`
      // A dead page or screen must not make this handler reject, so failed pictures are dropped.
      await screen.screenshot(`${picture}.png`).catch(() => {})
      await student.page.screenshot({ path: `${picture}-student.png`, timeout: 5000 }).catch(() => {})
      if (attempt === maxAttempts) results.problem(stepsWork, `${lesson.title}, ${name}: ${reason}`)
    }
  }
}

/** A killed page makes its client relaunch itself. */
async function reconnect(client: ClientUnderTest): Promise<void> {
  // A hung page may never answer and a crashed one rejects. Both count as dead, the first after
  // ten seconds.
  const isAlive = await Promise.race([
    client.page.evaluate('true').catch(() => false),
    sleep(10_000).then(() => false),
  ])
  if (isAlive) return
  const browser = client.page.context().browser()!
  await waitFor(() => !browser.isConnected(), 'the end of the crashed client')
  await client.reattach()
  await watchPage(client.page)
}

/** A new client, signed in as before, with a new add-in. */
export async function restart({ teacher, addin, results }: Stage): Promise<void> {
  results.count("restarts of the teacher's client")
  // It would start the client again.
  await addin.stop()
  // Taken before the kill, so that the wait below watches the old client's connection.
  const browser = teacher.page.context().browser()!
  try {
    process.kill(mainProcessOf(teacher), 'SIGKILL')
  } catch {
    // It has ended by itself.
  }
  await waitFor(() => !browser.isConnected(), 'the end of the old client')
  await teacher.start()
  await watchPage(teacher.page)
  await addin.start()
}

async function getReady(stage: Stage, lesson: RunningLesson): Promise<void> {
  const { teacher, student, addin, results } = stage
  await reconnect(student)
  if (!student.route().startsWith('#/student')) await joinLesson(student, lesson.inviteCode)

  await reconnect(teacher)
  // A cut socket reconnects by itself, and a relaunched client may open the lesson again.
  for (let second = 0; second < 8 && !(await isPresenting(stage, lesson)); second++) await sleep(1000)
  if (!(await isPresenting(stage, lesson))) {
    results.say(`back into the lesson from ${teacher.route()}`)
    await enterAgain(stage, lesson)
  }
  await addin.state().catch(() => addin.start())
  const { show } = await addin.until(state => state.lessonId === lesson.lessonId)
  if (!show) return addin.startShow()
  // The show can only be entered once it is ready, so a press before that is avoided by waiting.
  if (show.stage !== 'running') {
    await addin.until(state => state.show?.stage === 'ready')
    await addin.press('enter-show')
  }
  await teacher.page.locator('#J_addin').waitFor()
}
