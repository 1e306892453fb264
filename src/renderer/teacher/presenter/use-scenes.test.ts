// @vitest-environment jsdom
import { AddinStatusMap, sceneStatusMap as Scene } from '@/shared/constants'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useScenes } from './use-scenes'

/**
 * Focus changes and requests to the add-in, in the order they happen. Hoisted because the mock's
 * factory runs before ordinary declarations of this module.
 */
const steps = vi.hoisted((): string[] => [])
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    platform: 'win32',
    send: (_channel: string, { focus }: { focus: boolean }) => steps.push(focus ? 'our window' : 'the show'),
  },
}))

it('gives the keyboard to what is open, also if that changes before the add-in has answered', async () => {
  const { state, dispatch, subscribe } = await connectStore(inMemoryPage(createMasterStore()).bridge)
  const routes = [{ path: '/', name: 'teacher', component: {} }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/')
  const page = mount({ setup: () => (useScenes(), () => null) }, { global: { plugins: [router] } })
  onTestFinished(() => page.unmount())
  subscribe(({ type, payload }) => {
    if (type === 'sendAddinMsg') steps.push(`asks ${(payload as { active: boolean }).active}`)
  })
  // Stands for the add-in's answer, on which useScenes compares its last request with the current
  // scene.
  const answer = () => dispatch('setActivated', false)
  async function follows(...next: string[]): Promise<void> {
    // Polls because watchers run after the dispatch. Emptying the list lets each call check only
    // the steps since the previous one.
    await expect.poll(() => steps).toEqual(next)
    steps.length = 0
  }

  dispatch('setAddinStatus', AddinStatusMap.SCREENING)
  await follows('the show', 'asks true')
  dispatch('setScene', Scene.MENU)
  // The first request is still unanswered, so only the focus moves and nothing new is asked.
  await follows('our window')
  // Only now the show has taken the keyboard.
  answer()
  // The last request was true but the menu is open, so the answer triggers a correction.
  await follows('our window', 'asks false')
  dispatch('setScene', Scene.ADDINSCREENING)
  await follows('the show')
  answer()
  await follows('the show', 'asks true')
  answer()
  await expect.poll(() => state.activated).toBe(false)
  // The last request already fits the scene, so this answer causes no further step.
  expect(steps).toEqual([])
})
