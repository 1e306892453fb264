// @vitest-environment jsdom
import { setTiming, timingOf } from '@/renderer/features/problems/problem-calls'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useSending } from './use-sending'

vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({ onMessages() {} }),
}))
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
/**
 * Lets a test act between the request and its reply. It is hoisted because the mock's factory
 * below runs before the rest of this module.
 */
const service = vi.hoisted(() => ({ beforeReply: (): unknown => undefined }))
vi.mock('@/renderer/common/call-service', () => ({
  // `finally` ignores what `beforeReply` returns, so the reply stays `{ ok: true }`.
  callService: () => Promise.resolve({ ok: true }).finally(() => service.beforeReply()),
}))
const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)
dispatch('setLesson', { lessonId: 1 })

/**
 * Mounts a page around `useSending`, which needs a component's setup for the router and its
 * watchers. The page is a child of `teacher`, the route expected after it closes.
 */
async function open(isExtension: boolean) {
  const children = [{ path: 'send', name: 'send', component: {} }]
  const routes = [{ path: '/', name: 'teacher', component: {}, children }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/send')
  let sending!: ReturnType<typeof useSending>
  const setup = () => {
    sending = useSending(isExtension)
    return () => null
  }
  return { router, page: mount({ setup }, { global: { plugins: [router] } }), ...sending }
}

it('stays open when its problem is read again, and closes with its slide', async () => {
  const slides = (ids: (string | number)[]) => ({
    slides: ids.map(id => ({ id, problem: { problemId: id } })),
  })
  dispatch('setPresentation', slides(['1', '2']))
  const { router, page } = await open(false)

  // The service's own record has numbers for ids.
  dispatch('setPresentation', slides([1, 2]))
  // A watcher and a navigation need time to act. Without the wait, the next check would pass even
  // if the page were about to close.
  await flushPromises()
  expect(router.currentRoute.value.name).toBe('send')
  dispatch('setSlideIndex', 1)
  await flushPromises()
  expect(router.currentRoute.value.name).toBe('teacher')
  page.unmount()
})

// 40 + 60 gives 100. After the end, -20 counts as 0, so the new limit of 60 stands alone. A limit
// of -1 is stored with a time of 1.
it.for([
  { name: 'adds to the time that is left', left: 40, limit: 60, expected: 100 },
  { name: 'begins anew after the end', left: -20, limit: 60, expected: 60 },
  { name: 'lifts the limit', left: 40, limit: -1, expected: 1 },
  { name: "keeps the service's announcement", left: 40, limit: 60, announced: 97, expected: 97 },
])('an extension $name', async ({ left, limit, announced, expected }) => {
  const problemId = '3'
  dispatch('setPresentation', { slides: [{ id: problemId, problem: { problemId } }] })
  dispatch('setSlideIndex', 0)
  const { page, unlockOrDelay } = await open(true)
  // The old limit must be above 0, or the time left would count as nothing. The few milliseconds
  // until the reply disappear in rounding: 39.995 + 60 still gives 100.
  const setLeft = (leaveTime: number) =>
    setTiming({ problemId, limit: 300, leaveTime, receivedAt: Date.now() })
  setLeft(left)
  // An announcement during the call replaces the timing that `unlockOrDelay` noted at its start,
  // so it must not compute its own. Without one, this does nothing.
  service.beforeReply = () => announced && setLeft(announced)
  await unlockOrDelay(limit)
  expect(timingOf(problemId)!.leaveTime).toBe(expected)
  // Stops the page's watchers before the next case replaces the presentation.
  page.unmount()
})
