// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import type { PenOwner } from '@/shared/records/pens'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { usePenUsers } from './use-pen-users'

// Only the modules around the composable are replaced. The store and the event bus are real, so
// owners travel from the stubbed service through `usePenUsers` into `state.device`.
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

// The map belongs to the mocked module and not to a page, so what one page saves is still there
// for the next one. That is what makes stopping and reopening a page count as a restart.
vi.mock('./stroke-storage', () => {
  const onDisk = new Map<string, PenOwner[]>()
  return {
    readWriters: async (problemId: string) => onDisk.get(problemId) ?? [],
    saveWriters: async (problemId: string, writers: PenOwner[]) => void onDisk.set(problemId, writers),
  }
})

const { state, dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)

it('gives each paper to whoever had the pen then, also after a restart and with a second pen', async () => {
  const setOwners = (owners: Record<string, string>) => {
    const data = Object.entries(owners).map(([penSerial, name]) => ({ uid: name, name, penSerial }))
    vi.mocked(callService).mockResolvedValue({ ok: true, data } as never)
  }
  async function answer(id: string | undefined): Promise<void> {
    // The watcher on the problem's id saves the pens of the problem that ends, and it runs only
    // after a tick.
    dispatch('device/setCurrProblem', (id ? { id } : null) as never)
    await nextTick()
  }
  const expectOnPage = async (problemId: string, pens: Record<string, string[]>) => {
    const val = { visible: true, problemId }
    // Showing a problem fetches the owners at once, so no case has to wait for the 10 s poll.
    eventBus.emit('DIGITAL_PEN_PROBLEM', { command: 'subject-problem-visible-change', val })
    const shown = () => state.device.penUserList.map(({ name, penSerials }) => [name, penSerials])
    // The list reaches the store through a 100 ms throttle, hence the retries. Comparing as an
    // object ignores the order of the students.
    await vi.waitFor(() => expect(Object.fromEntries(shown())).toEqual(pens))
  }
  function open() {
    const page = effectScope()
    page.run(usePenUsers)
    return page
  }

  setOwners({ P1: '王梓涵', P2: '李沐阳' })
  let page = open()
  await answer('7')
  await expectOnPage('7', { 王梓涵: ['P1'], 李沐阳: ['P2'] })
  // The first pen is empty, and its owner goes on with another.
  setOwners({ P2: '李沐阳', P3: '王梓涵' })
  // The reply no longer names P1. It stays because it is among the saved writers of problem 7: P1
  // is merged with the present P2 and P3.
  await expectOnPage('7', { 王梓涵: ['P1', 'P3'], 李沐阳: ['P2'] })

  // Two have swapped their pens, and a third has got one.
  setOwners({ P2: '王梓涵', P3: '李沐阳', P4: '赵敏' })
  // Problem 7 ends while the owners from before the swap are still the known ones, so these are
  // saved with it. The swapped ones are fetched afterwards.
  await answer('8')
  await expectOnPage('8', { 王梓涵: ['P2'], 李沐阳: ['P3'], 赵敏: ['P4'] })
  const earlier = { 王梓涵: ['P1', 'P3'], 李沐阳: ['P2'], 赵敏: ['P4'] }
  // P4 had no owner during problem 7, so its present owner is added. P2 and P3 keep their earlier
  // owners.
  await expectOnPage('7', earlier)
  await answer(undefined)
  page.stop()
  page = open()
  // The new page starts with no writers in memory. Without the saved ones, P2 and P3 would appear
  // swapped here.
  await expectOnPage('7', earlier)
  page.stop()
})
