/*
 * Runs `submit` and `checkTeam` against scripted service replies and compares the codes they
 * resolve to. `callService` is the one mocked function, and each case sets its replies before the
 * call, so the tables describe whole exchanges with the service.
 */
import { callService, CallFailure } from '@/renderer/common/call-service'
import { expect, it, vi } from 'vitest'
import { checkTeam, submit } from './answer-calls'
import type { SentAnswer } from './sent-answers'

vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/api', () => ({ API: { student: {} } }))
// The rest of the module stays real, because the cases build their refusals with the genuine
// `CallFailure`.
vi.mock(import('@/renderer/common/call-service'), async original => ({
  ...(await original()),
  callService: vi.fn(),
}))

const answer: SentAnswer = {
  ...{ problemId: 7, problemType: 1, dt: 1, result: ['A'] },
  ...{ lessonId: 'a', userId: 1, state: 'sending', retry_times: 0 },
}

// A case without `late` gets `reply` for every call. The lost reply takes two: 50004 makes
// `submit` send the answer as a late one, and that call's 50028 is returned.
it.for([
  { name: 'accepted', reply: { ok: true }, code: 0 },
  { name: 'already answered', reply: new CallFailure('refused', { code: 50028 }), code: 50028 },
  { name: 'too late', reply: new CallFailure('refused', { code: 50026 }), code: 50026 },
  {
    name: 'arrived before the end, but the reply was lost',
    reply: new CallFailure('refused', { code: 50004 }),
    late: new CallFailure('refused', { code: 50028 }),
    code: 50028,
  },
  { name: 'signed out', reply: new CallFailure('signed-out'), code: -1 },
])('gives an answer up only if the service refuses it: $name', async ({ reply, late = reply, code }) => {
  // The first call gets `reply`, and all later ones get `late`.
  vi.mocked(callService)
    .mockResolvedValueOnce(reply as never)
    .mockResolvedValue(late as never)
  expect(await submit(answer)).toBe(code)
})

// `checkTeam` compares submit times, with 0 for a missing one: 9 against 5 gives -2, but
// `userAnswered` accepts 9 against 0.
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
    expect(await checkTeam({ ...answer, replaces }, 3)).toBe(code)
  },
)
