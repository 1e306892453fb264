// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import { ProblemType } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import type { StrokeEntry } from '@/shared/records/pens'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { useStrokeSorter } from './use-stroke-sorter'

vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/api', () => ({ API: { device: { answer_lesson_problem: 'answer' } } }))
vi.mock('@/renderer/common/call-service', () => ({ callService: vi.fn(async () => ({ ok: true })) }))
/**
 * Mock factories run before the module's own constants exist, so what they share with the tests
 * has to be hoisted.
 */
const leaving = vi.hoisted(() => [] as (() => unknown)[])
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    lessonId: { value: 5 },
    onReady: () => {},
    // Steps are kept in the order of their registration. The sorter relies on that: its own step
    // hands over the waiting marks before the cards' step runs.
    onLeave: (step: () => unknown) => leaving.push(step),
  }),
}))
const written = vi.hoisted(() => ({ isOpen: false, strokes: [] as string[] }))
vi.mock('./use-written-answers', () => ({
  useWrittenAnswers: () => ({
    isOpen: () => written.isOpen,
    // Like the real recorder, it drops strokes while no written answer is open. A stroke is kept
    // as pen, page and number, such as "P1,1.1,2".
    record: (pen: string, { pageSerial, dt }: StrokeEntry) =>
      written.isOpen && written.strokes.push([pen, pageSerial, dt].join()),
    close: async () => void (written.isOpen = false),
  }),
}))

const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)
/**
 * Slide no value here without checking the last one: `text` must lie outside the card's boxes,
 * because one stroke there turns a page into paper for that pen.
 */
const places = { A: [1395, 3433], C: [2691, 3433], D: [3345, 3433], SUBMIT: [4197, 3433], text: [600, 1280] }
const [card, sheet] = ['0.1', '1.1']

let page: EffectScope
let sorter: ReturnType<typeof useStrokeSorter>
let strokes = 0
function write(pen: string, pageSerial: string, ...where: (keyof typeof places)[]): void {
  for (const place of where) {
    const [x = 0, y = 0] = places[place]
    // Each place becomes a stroke of a single point. The running number in `dt` lets a test tell
    // which strokes were recorded.
    sorter.sort(pen, { action: 'write', pageSerial, dt: ++strokes, duration: 0, coords: [{ x, y }] })
  }
}
/**
 * Reads the sent answers from the third argument of the calls, as in "P1: AC".
 */
const answers = () =>
  vi.mocked(callService).mock.calls.map(([, , fields]) => {
    const { device_id, result } = fields as unknown as { device_id: string; result: string[] }
    return `${device_id}: ${result.join('')}`
  })

beforeEach(() => {
  // Has to come before the sorter is created and used, so that its waiting time runs on the fake
  // clock.
  vi.useFakeTimers()
  vi.mocked(callService).mockClear()
  strokes = 0
  // Emptied in place, since the mock holds on to this very array.
  leaving.length = 0
  localStorage.clear()
  page = effectScope()
  sorter = page.run(useStrokeSorter)!
})
afterEach(() => {
  page.stop()
  // The deployment is shared by all tests here. Those that set no address run with an unknown card
  // page.
  Object.assign(deployment, { answerCardPage: '' })
  vi.useRealTimers()
})

it.for([
  { name: 'its address is known', answerCardPage: card },
  { name: 'its address is not known', answerCardPage: '' },
])('reads answers from the card only: $name', async ({ answerCardPage }) => {
  Object.assign(deployment, { answerCardPage })
  dispatch('device/setCurrProblem', { id: '7', problemType: ProblemType.MultipleChoiceMA })
  // Without the address, D and SUBMIT wait 3 s. The stroke at `text` makes the sheet paper for P1
  // in the meantime, so they are dropped when their time comes, and so is the last D.
  write('P1', sheet, 'D', 'SUBMIT', 'text', 'D')
  // P2 writes beside the boxes next, which makes the card paper for P2 alone. This tick of P1 is
  // still read.
  write('P1', card, 'A')
  // Beside the boxes of another student's card.
  write('P2', card, 'text')
  vi.advanceTimersByTime(60_000)
  // A page stays paper for a pen, so these marks are dropped at once, without a new stroke beside
  // the boxes.
  write('P1', sheet, 'D', 'SUBMIT')
  write('P1', card, 'C', 'SUBMIT')
  vi.advanceTimersByTime(60_000)
  expect(answers()).toEqual(['P1: AC'])

  // The lesson ends right after the mark.
  dispatch('device/setCurrProblem', { id: '8', problemType: ProblemType.MultipleChoice })
  write('P3', card, 'C', 'SUBMIT')
  // The marks were taken while problem 8 was current, but without the address they are still
  // waiting. The leave steps must read them, as the clock has not moved.
  dispatch('device/setCurrProblem', null)
  leaving.forEach(step => step())
  vi.advanceTimersByTime(60_000)
  // A set, so that sending the same answer again does not matter.
  expect(new Set(answers())).toEqual(new Set(['P1: AC', 'P3: C']))
})

it('keeps the ticks of students who were too late until there is more time', () => {
  const problem = { id: '10', problemType: ProblemType.MultipleChoiceMA }
  dispatch('device/setCurrProblem', problem)
  write('P1', card, 'A')
  write('P2', card, 'D', 'SUBMIT')
  dispatch('device/setCurrProblem', null)
  // These arrive after the end, so nothing is sent for P1, but the ticks A and C are kept.
  write('P1', card, 'C', 'SUBMIT')
  vi.advanceTimersByTime(60_000)
  expect(answers()).toEqual(['P2: D'])

  // The copy has the same id, so it counts as more time for the same problem. SUBMIT alone then
  // sends AC.
  dispatch('device/setCurrProblem', { ...problem })
  write('P1', card, 'SUBMIT')
  // Somebody else has this pen now.
  write('P2', card, 'A', 'SUBMIT')
  vi.advanceTimersByTime(60_000)
  // P2 had already submitted D, so the new tick stands alone: "A" and not "AD".
  expect(answers()).toEqual(['P2: D', 'P1: AC', 'P2: A'])
})

it.for([
  { name: 'its address is known', answerCardPage: card },
  { name: 'its address is not known', answerCardPage: '' },
])('leaves the card out of written answers, but nothing else: $name', async ({ answerCardPage }) => {
  Object.assign(deployment, { answerCardPage })
  written.isOpen = true
  written.strokes = []
  write('P1', card, 'A')
  // Strokes 2 to 4. Without the address, 2 is held back until 3 lies outside the boxes; then both
  // are recorded, and 4 follows directly.
  write('P1', sheet, 'D', 'text', 'A')
  // Only a short number, in the middle of the sheet.
  write('P2', sheet, 'C')
  vi.advanceTimersByTime(60_000)
  await sorter.closeAnswer()
  expect(written.strokes).toEqual(['P1,1.1,2', 'P1,1.1,3', 'P1,1.1,4', 'P2,1.1,5'])
})

it('still reads the card of a student whose tick left its box while a written answer was open', async () => {
  written.isOpen = true
  // The stroke starts in a box and ends 433 units away from it. If that made the card paper for
  // P1, the later C would never be read.
  const coords = [
    { x: 1395, y: 3433 },
    { x: 1395, y: 3000 },
  ]
  sorter.sort('P1', { action: 'write', pageSerial: card, dt: 1, duration: 0, coords })
  // The tick is dropped from the written answer here, and no problem was current when it was made,
  // so only C is sent below.
  await sorter.closeAnswer()
  dispatch('device/setCurrProblem', { id: '9', problemType: ProblemType.MultipleChoice })
  write('P1', card, 'C', 'SUBMIT')
  vi.advanceTimersByTime(60_000)
  expect(answers()).toEqual(['P1: C'])
})
