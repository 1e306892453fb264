// @vitest-environment jsdom
import { callService, CallFailure } from '@/renderer/common/call-service'
import type { AnswerRecord } from '@/shared/endpoints/problems'
import { beforeEach, expect, it, vi } from 'vitest'
import { answerQueue, checkTeam } from './answer-queue'

vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/api', () => ({ API: { student: {} } }))
// Only `callService` is replaced; `CallFailure` must stay the real class, since the cases
// construct it.
vi.mock(import('@/renderer/common/call-service'), async original => ({
  ...(await original()),
  callService: vi.fn(),
}))

const own = answerQueue({ lessonId: 'a', userId: 1 })
const answer = (label: string): AnswerRecord => ({
  problemId: 7,
  problemType: 1,
  dt: Date.now(),
  result: [label],
})

// `own` is shared by all tests and its entries are in local storage, so leftovers would show up in
// the next one.
beforeEach(() => localStorage.clear())

it("offers only this user's newest answer in this lesson, and leaves the others' alone", () => {
  // All queues share this key, and saving has to work even if its content can't be parsed.
  localStorage.setItem('answer_problem', '{damaged')
  const others = [answerQueue({ lessonId: 'b', userId: 1 }), answerQueue({ lessonId: 'a', userId: 2 })]
  own.saveAnswer(answer('A'))
  own.saveAnswer(answer('B'))
  for (const other of others) other.saveAnswer(answer('C'))
  // Both answers are stored, possibly with the same `dt`. `waiting` goes by their order, so B,
  // saved last, wins.
  expect(own.waiting()).toMatchObject([{ result: ['B'] }])
  // Dropping by problem removes A as well as B; otherwise A would be offered again.
  own.drop(7)
  expect([own, ...others].map(queue => queue.waiting().length)).toEqual([0, 1, 1])
})

// An answer is saved with `retry_times` 1. The signed-out case yields -1, which isn't final, so
// the entry stays and its count rises to 2.
it.for([
  { name: 'accepted', reply: { ok: true }, left: [] },
  { name: 'already answered', reply: new CallFailure('refused', { code: 50028 }), left: [] },
  { name: 'too late', reply: new CallFailure('refused', { code: 50026 }), left: [] },
  { name: 'signed out', reply: new CallFailure('signed-out'), left: [{ retry_times: 2 }] },
])('keeps an answer until the service has one or it is too late: $name', async ({ reply, left }) => {
  // Each call gets this same reply, including the second one that `submit` makes after 50026.
  vi.mocked(callService).mockResolvedValue(reply as never)
  own.saveAnswer(answer('A'))
  await own.resend(own.waiting()[0]!)
  // Arrays must match in length too, so `[]` demands that nothing is left in storage.
  expect(JSON.parse(localStorage.getItem('answer_problem')!)).toMatchObject(left)
})

it.for([
  { name: 'nobody has answered', team: {}, code: 0 },
  {
    name: 'the answer that the student replaces',
    team: { lastResult: { submitTime: 5 } },
    replaces: 5,
    code: 0,
  },
  { name: "a team mate's newer answer", team: { lastResult: { submitTime: 9 } }, replaces: 5, code: -2 },
  { name: "a team mate's first answer", team: { lastResult: { submitTime: 9 } }, code: -2 },
  {
    name: "the student's own, whose reply was lost",
    team: { userAnswered: true, lastResult: { submitTime: 9 } },
    code: 0,
  },
])(
  'sends a group answer again unless it would replace one unasked: $name',
  async ({ team, replaces, code }) => {
    vi.mocked(callService).mockResolvedValue({ ok: true, data: team } as never)
    // An undefined `replaces` counts as 0, so a team mate's first answer, submitted at 9, differs
    // and gives -2.
    expect(await checkTeam({ ...answer('A'), replaces }, 3)).toBe(code)
  },
)
