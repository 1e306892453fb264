/** Compares what was done in a lesson with what the service and the client have of it. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { TimelineEntry } from '@/shared/records/timeline'
import { hosts } from '../../service/core/address'
import type { LessonLine } from '../../service/caller'
import { inkAt } from '../../test/support/ink'
import { playbackOf } from '../../test/support/recorded-lesson'
import { openBoard, type Activity } from './activities'
import { people, type RunningLesson, type Stage } from './stage'

const run = promisify(execFile)
/**
 * Strokes run level from their noted point: one at (100, 50) has to end near (400, 50).
 */
const strokeLength = 300

/**
 * Looks at each answer from two sides: what the student reads back, and how many answers the
 * teacher is shown for the same problem.
 */
async function checkAnswers({ rig: { school }, results, students }: Stage, lesson: RunningLesson) {
  const check = 'No answer is lost'
  const { phone } = await school.checkIn(people.student, lesson.inviteCode)
  const { phone: teacher } = await school.checkIn(people.teacher, lesson.inviteCode)
  results.expect(check)
  for (const [id, expected] of lesson.answers) {
    const own = await phone.get<{ result?: unknown }>(`/api/v3/lesson/problem/fetch-answer?problem_id=${id}`)
    // Compared as JSON text, so the order of the choices counts too. An answer the service lacks
    // gives undefined here and is reported as well.
    if (JSON.stringify(own.data?.result) !== JSON.stringify(expected)) {
      results.problem(
        check,
        `${lesson.title}: the student's client sent ${expected.join()}, the service has ${JSON.stringify(own.data)}`,
      )
    }
    const all = await teacher.get<{ finishedCount: number }>(
      `/api/v3/lesson/problem/histogram?problem_id=${id}`,
    )
    const { finishedCount } = all.data
    // The simulated class is one smaller than this number, and the student's client makes it full.
    // Too many answers are as wrong as too few.
    if (finishedCount !== students)
      results.problem(check, `${lesson.title}: the teacher has ${finishedCount} of ${students} answers`)
  }
}

/**
 * Expects each text exactly once, so the texts of a lesson have to differ: two equal ones would
 * both be found twice and reported.
 */
async function checkPosts({ rig: { school }, results }: Stage, lesson: RunningLesson): Promise<void> {
  const check = 'No draft or post is lost'
  results.expect(check)
  const { phone } = await school.checkIn(people.student, lesson.inviteCode)
  const { data } = await phone.get<{ items: { content: string }[] }>('/api/v3/lesson/tougao/list?count=1000')
  const stored = data.items.map(({ content }) => content)
  for (const text of lesson.posts) {
    // 0 means that the post was lost, 2 that it was stored twice, for instance because a call was
    // repeated after its reply was cut off.
    const times = stored.filter(content => content === text).length
    if (times !== 1) results.problem(check, `${lesson.title}: the service has "${text}" ${times} times`)
  }
}

/**
 * Checks the strokes in two places: in the timeline that the service gives to a member of the
 * class, and as ink on the teacher's own board.
 */
async function checkStrokes(stage: Stage, lesson: RunningLesson): Promise<void> {
  const { rig, results, teacher } = stage
  const check = 'No stroke is lost'
  results.expect(check)
  if (lesson.strokes.length === 0) return
  // A separate member reads the timeline over a socket of its own, so the result does not depend
  // on what the student's client has received.
  const colleague = await rig.school.checkIn('陈志远', lesson.inviteCode)
  const line = await colleague.connect('student')
  const points = (await timelineOf(line)).flatMap(entry => (entry.type === 'draw' ? entry.coords : []))
  line.socket.terminate()
  // Near enough is less than 12 units in a straight line: a point that is off by 6 and 8 is 10
  // away and counts, one off by 9 and 9 does not.
  const isAt = ({ x, y }: { x: number; y: number }) => points.some(p => Math.hypot(p.x - x, p.y - y) < 12)
  // Both ends must be there, so a stroke of which only the beginning arrived is missing too.
  const missing = lesson.strokes.filter(({ x, y }) => !(isAt({ x, y }) && isAt({ x: x + strokeLength, y })))
  if (missing.length > 0)
    results.problem(check, `${lesson.title}: the class misses ${missing.length} of ${lesson.strokes.length}`)

  // The teacher's boards live in the page, and a new one after a crash begins without any.
  const own = lesson.strokes.filter(({ page }) => page === teacher.page)
  if (own.length === 0) return
  const board = await openBoard(stage)
  // Halfway along each stroke: for one that begins at x = 100, the ink is looked for at x = 250.
  const middles = own.map(({ x, y }) => [x + strokeLength / 2, y] as const)
  let lost = own.length
  // The board's picture may be on its way while calls hang.
  for (let second = 0; second < 20 && lost > 0; second++) {
    await teacher.page.waitForTimeout(1000)
    // Every round looks at all the points again, and the loop ends early once each has a colour.
    lost = (await inkAt(board.locator('canvas'), ...middles)).filter(colour => !colour).length
  }
  if (lost > 0) results.problem(check, `${lesson.title}: the teacher's board misses ${lost} of ${own.length}`)
  await teacher.button('关闭', board).click()
  await board.waitFor({ state: 'detached' })
}

async function timelineOf(line: LessonLine): Promise<TimelineEntry[]> {
  line.send({ op: 'fetchtimeline', msgid: 1 })
  return (await line.next('fetchtimeline'))['timeline'] as TimelineEntry[]
}

/** Before the lesson's end, because only its members may read it. */
export const checks: Record<string, Activity> = {
  'checks of all answers': checkAnswers,
  'checks of all posts': checkPosts,
  'checks of all strokes': checkStrokes,
}

/** After the lesson's end, when its recordings are complete. */
export async function checkRecordings({ rig, results }: Stage, lesson: RunningLesson): Promise<void> {
  const check = 'Recordings play, and none is lost'
  results.expect(check)
  const { from, to, gaps, pushes } = lesson.recording
  // A recording that was never ended has failed as a step.
  if (to === 0) return
  // Only as many as there were when the meeting ended. Pushes that came later lie outside the time
  // from `from` to `to` and would hide a loss.
  const stored = (await playbackOf(rig.school, lesson.lessonId)).pushes.slice(0, pushes)
  let recorded = 0
  for (const [n, { key }] of stored.entries()) {
    // A recording without a key adds no seconds, so it may also make the total below too short.
    if (key) recorded += await playingTime(`${rig.service.address}/_host/${hosts.files}/${key}`)
    else results.problem(check, `${lesson.title}: recording ${n + 1} was not stored`)
  }
  const wanted = (to - from) / 1000
  const figures = `${Math.round(recorded)} of ${Math.round(wanted)} seconds, and ${gaps} may be missing`
  results.say(figures)
  // With 600 seconds between start and end and 13 that may be missing, 587 recorded seconds are
  // enough.
  if (recorded < wanted - gaps) results.problem(check, `${lesson.title}: ${figures}`)
}

/** Decodes the whole file, and rejects if it is damaged. Returns the seconds that have pictures. */
async function playingTime(file: string): Promise<number> {
  // Both filters take out times that were rounded to the same value, which would otherwise cause warnings.
  const decode = ['-i', file, '-af', 'aresample=async=1', '-fps_mode', 'vfr', '-f', 'null', '-']
  const { stderr } = await run('ffmpeg', ['-v', 'error', ...decode])
  // ffmpeg can meet damaged data and still exit with success, so any message at the error level
  // counts as a failure.
  if (stderr) throw new Error(stderr.slice(0, 300))
  const pictures = ['-select_streams', 'v', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', file]
  const { stdout } = await run('ffprobe', ['-v', 'error', ...pictures])
  const times = stdout.split('\n').filter(Boolean).map(parseFloat)
  // The first picture is measured from 0, as it has none before it.
  const pauses = times.map((time, n) => time - (times[n - 1] ?? 0))
  // A pause of 2 seconds or more is left out whole. Pictures at 0, 1, 2, 7 and 8 give pauses of 0,
  // 1, 1, 5 and 1, and so 3 seconds.
  return pauses.filter(pause => pause < 2).reduce((sum, pause) => sum + pause, 0)
}
