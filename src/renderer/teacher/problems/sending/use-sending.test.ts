// @vitest-environment jsdom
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
const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)

it('stays open when its problem is read again, and closes with its slide', async () => {
  const routes = ['teacher', 'send'].map(name => ({ path: `/${name}`, name, component: {} }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  const slides = (ids: (string | number)[]) => ({
    slides: ids.map(id => ({ id, problem: { problemId: id } })),
  })
  dispatch('setPresentation', slides(['1', '2']))
  await router.push('/send')
  const page = mount(
    {
      setup() {
        useSending(false)
        return () => null
      },
    },
    { global: { plugins: [router] } },
  )

  // The service's own record has numbers for ids.
  dispatch('setPresentation', slides([1, 2]))
  await flushPromises()
  expect(router.currentRoute.value.name).toBe('send')
  dispatch('setSlideIndex', 1)
  await flushPromises()
  expect(router.currentRoute.value.name).toBe('teacher')
  page.unmount()
})
