// @vitest-environment jsdom
import { callService, CallFailure } from '@/renderer/common/call-service'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { unsentAnswers } from './unsent-answers'
import { useAnswerCards } from './use-answer-cards'

vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/api', () => ({ API: { device: {} } }))
vi.mock(import('@/renderer/common/call-service'), async original => ({
  ...(await original()),
  callService: vi.fn(),
}))
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    onReady: (step: (lesson: object) => void) => step({ lessonId: 5 }),
    onLeave: () => {},
  }),
}))

const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)

it.for([
  { name: 'taken', reply: { ok: true }, left: 0 },
  { name: 'refused', reply: new CallFailure('refused', { code: 50026 }), left: 0 },
  { name: 'answered already', reply: new CallFailure('refused', { code: 50028 }), isOpen: true, left: 0 },
  { name: 'not registered yet', reply: new CallFailure('refused', { code: 50027 }), isOpen: true, left: 1 },
  { name: 'no connection', reply: new CallFailure('unreachable'), left: 1 },
  { name: 'signed out', reply: new CallFailure('signed-out'), left: 1 },
])('keeps an answer until the service has taken or refused it: $name', async ({ reply, left, isOpen }) => {
  localStorage.clear()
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
  const page = effectScope()
  page.run(useAnswerCards)
  await nextTick()
  page.stop()
  expect(unsentAnswers.read()).toHaveLength(1 + left)
})
