// @vitest-environment jsdom
import { callService, CallFailure } from '@/renderer/common/call-service'
import { ProblemType } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { unsentAnswers, type PenAnswer } from './unsent-answers'
import { useAnswerCards } from './use-answer-cards'

vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/service-time', () => ({ serviceNow: () => strokes + 0.5 }))
vi.mock('@/renderer/common/api', () => ({ API: { device: {} } }))
vi.mock(import('@/renderer/common/call-service'), async original => ({
  ...(await original()),
  callService: vi.fn(),
}))
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    lessonId: { value: 5 },
    onReady: (step: (lesson: object) => void) => step({ lessonId: 5 }),
    onLeave: () => {},
  }),
}))

const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)
const places = {
  A: [1395, 3433],
  B: [2048, 3433],
  C: [2691, 3433],
  D: [3345, 3433],
  SUBMIT: [4197, 3433],
  text: [600, 1280],
}
const [card, sheet] = ['0.1', '1.1']

let page: EffectScope
let strokes = 0
let cards: ReturnType<typeof useAnswerCards>
const open = () => (cards = (page = effectScope()).run(useAnswerCards)!)
function write(penSerial: string, pageSerial: string, ...where: (keyof typeof places)[]): void {
  for (const place of where) {
    const [x = 0, y = 0] = places[place]
    cards.read(penSerial, { action: 'write', pageSerial, dt: ++strokes, duration: 0.5, coords: [{ x, y }] })
  }
}
/** With the times of their last strokes. */
const answers = () =>
  vi.mocked(callService).mock.calls.map(([, , fields]) => {
    const { device_id, result, dt } = fields as unknown as PenAnswer
    return `${device_id}: ${result.join('')}, ${dt}`
  })

beforeEach(() => {
  localStorage.clear()
  unsentAnswers.read().forEach(unsentAnswers.remove)
  strokes = 0
  vi.mocked(callService)
    .mockReset()
    .mockResolvedValue({ ok: true } as never)
})
afterEach(() => {
  page.stop()
  Object.assign(deployment, { answerCardPage: '' })
})

it.for([
  { name: 'taken', reply: { ok: true }, left: 0 },
  { name: 'refused', reply: new CallFailure('refused', { code: 50026 }), left: 0 },
  { name: 'answered already', reply: new CallFailure('refused', { code: 50028 }), isOpen: true, left: 0 },
  { name: 'not registered yet', reply: new CallFailure('refused', { code: 50027 }), isOpen: true, left: 1 },
  { name: 'no connection', reply: new CallFailure('unreachable'), left: 1 },
  { name: 'signed out', reply: new CallFailure('signed-out'), left: 1 },
])('keeps an answer until the service has taken or refused it: $name', async ({ reply, left, isOpen }) => {
  dispatch('device/setCurrProblem', isOpen ? { id: '7' } : null)
  vi.mocked(callService).mockResolvedValue(reply as never)
  const answer = {
    lesson_id: 5,
    lesson_problem_id: 7,
    device_id: 'PEN-001',
    result: ['A' as const],
    dt: Date.now(),
  }
  unsentAnswers.add(answer)
  unsentAnswers.add({ ...answer, lesson_id: 6, lesson_problem_id: 8, dt: answer.dt - 1000 })
  open()
  await nextTick()
  page.stop()
  expect(unsentAnswers.read()).toHaveLength(1 + left)
})

it.for([
  { name: 'its address is known', answerCardPage: card },
  { name: 'its address is not known', answerCardPage: '' },
])('reads answers from the card only, with their own time: $name', async ({ answerCardPage }) => {
  Object.assign(deployment, { answerCardPage })
  open()
  cards.open({ id: '7', problemType: ProblemType.MultipleChoiceMA }, strokes)
  write('P1', sheet, 'text', 'D', 'SUBMIT')
  // This student has put a name on the card first.
  write('P2', card, 'text', 'D', 'SUBMIT')
  write('P1', card, 'A', 'C', 'SUBMIT')
  write('P3', sheet, 'text', 'D', 'SUBMIT')
  expect(answers()).toEqual(['P2: D, 6.5', 'P1: AC, 9.5'])
  await nextTick()
  page.stop()

  // The next lesson.
  open()
  cards.open({ id: '8', problemType: ProblemType.MultipleChoice }, strokes)
  write('P2', card, 'text', 'C', 'SUBMIT')
  expect(answers()).toHaveLength(3)
})

it('changes to a card that was printed on another page', () => {
  open()
  cards.open({ id: '9', problemType: ProblemType.MultipleChoice }, strokes)
  write('P1', card, 'C', 'SUBMIT')
  write('P2', '0.2', 'text', 'D', 'SUBMIT')
  write('P3', '0.2', 'A', 'SUBMIT')
  expect(answers()).toEqual(['P1: C, 2.5', 'P2: D, 5.5', 'P3: A, 7.5'])
})

it.for([
  { name: 'we hear of it at once', isLate: false },
  { name: 'we hear of it late', isLate: true },
])('keeps the ticks of students who were too late until there is more time: $name', ({ isLate }) => {
  open()
  const problem = { id: '10', problemType: ProblemType.MultipleChoiceMA }
  cards.open(problem, strokes)
  write('P1', card, 'A')
  write('P2', card, 'D', 'SUBMIT')
  cards.close()
  write('P1', card, 'C', 'SUBMIT')
  expect(answers()).toEqual(['P2: D, 3.5'])

  const extendedAt = strokes + 1
  if (!isLate) cards.open(problem, extendedAt)
  write('P1', card, 'SUBMIT')
  // Somebody else has this pen now.
  write('P2', card, 'A', 'SUBMIT')
  if (isLate) cards.open(problem, extendedAt)
  expect(answers()).toEqual(['P2: D, 3.5', 'P1: AC, 6.5', 'P2: A, 8.5'])
})

it.for([
  { name: 'nothing seems to be open', hasClosed: true, isOver: false },
  { name: 'the one before seems to be open', hasClosed: false, isOver: false },
  { name: 'it is over by then', hasClosed: false, isOver: true },
])('counts what was marked since a question was sent, however late we hear of it: $name', row => {
  open()
  cards.open({ id: '11', problemType: ProblemType.MultipleChoiceMA }, strokes)
  write('P1', card, 'A', 'SUBMIT')
  write('P2', card, 'B', 'SUBMIT', 'B')
  if (row.hasClosed) cards.close()
  const sentAt = strokes + 1
  write('P1', card, 'C', 'SUBMIT')
  write('P2', card, 'D', 'SUBMIT')
  expect(answers()).toEqual(['P1: A, 2.5', 'P2: B, 4.5'])

  const next = { id: '12', problemType: ProblemType.MultipleChoiceMA }
  // Each report of its time comes here.
  for (const since of [sentAt, sentAt]) cards.open(next, since, row.isOver)
  expect(answers().slice(2)).toEqual(['P1: C, 7.5', 'P2: D, 9.5'])
  write('P3', card, 'A', 'SUBMIT')
  const answered = { lesson_problem_id: row.isOver ? '11' : '12', device_id: 'P3' }
  expect(vi.mocked(callService).mock.lastCall?.[2]).toMatchObject(answered)
})
