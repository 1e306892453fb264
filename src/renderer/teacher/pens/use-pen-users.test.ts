// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { usePenUsers } from './use-pen-users'

vi.mock('@/renderer/common/api', () => ({ API: { device: {} } }))
vi.mock('@/renderer/common/call-service', () => ({ callService: vi.fn() }))
vi.mock('@/renderer/features/lesson/university-of-lesson', () => ({ universityOfLesson: async () => 1 }))
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    lessonId: { value: 5 },
    onReady: (step: () => void) => step(),
    untilAnswered: (call: () => unknown) => call(),
    whileInLesson: (work: unknown) => work,
  }),
}))

const { state, dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)

it('names the present owners of the pens, and for an earlier problem those who wrote on it', async () => {
  const setOwners = (...names: string[]) => {
    const data = names.map((name, index) => ({ uid: name, name, penSerial: `PEN-00${index + 1}` }))
    vi.mocked(callService).mockResolvedValue({ ok: true, data } as never)
  }
  async function answer(id: string): Promise<void> {
    dispatch('device/setCurrProblem', { id } as never)
    await nextTick()
  }
  const expectOnPage = async (problemId: string, ...names: string[]) => {
    const val = { visible: true, problemId }
    eventBus.emit('DIGITAL_PEN_PROBLEM', { command: 'subject-problem-visible-change', val })
    await vi.waitFor(() => expect(state.device.penUserList.map(({ name }) => name)).toEqual(names))
  }

  setOwners('王梓涵', '李沐阳')
  const page = effectScope()
  page.run(usePenUsers)
  await answer('7')
  await expectOnPage('7', '王梓涵', '李沐阳')
  // Two have swapped their pens, and a third has got one.
  setOwners('李沐阳', '王梓涵', '赵敏')
  await answer('8')
  await expectOnPage('8', '李沐阳', '王梓涵', '赵敏')
  await expectOnPage('7', '王梓涵', '李沐阳', '赵敏')
  page.stop()
})
