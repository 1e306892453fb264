// @vitest-environment jsdom
import { usePresenterKeys } from '@/renderer/features/presenter/presenter-keys'
import { sceneStatusMap as Scene } from '@/shared/constants'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, onTestFinished } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useKeyDelivery } from './use-key-delivery'

/**
 * All rows share this store, so each row sets the state it depends on.
 */
const { state, dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)
const router = createRouter({
  history: createMemoryHistory(),
  routes: [{ path: '/', name: 'teacher', component: {} }],
})
// Completed before any component mounts, so the route's name is already there to be read.
await router.push('/')

const [right, enter] = [39, 13]

// The OBJECTIVEDETAIL rows differ in who gets Right. It goes to the result normally, to the slides
// if the small window lies over a running show, and back to the result without a show. Enter stays
// with the result.
it.each([
  { scene: Scene.DEFAULT, keys: [right, enter], acts: [] },
  { scene: Scene.UNLOCKPROBLEMFROMMOUSE, keys: [right, 'longTapConfirm'], acts: [] },
  {
    scene: Scene.PDFSCREENING,
    keys: [right, right, enter, 33],
    acts: ['slides next', 'slides next', 'slides next', 'slides prev'],
  },
  {
    scene: Scene.OBJECTIVEDETAIL,
    keys: [right, enter, 'longTapUp'],
    acts: ['result next', 'result confirm', 'result close'],
  },
  {
    scene: Scene.OBJECTIVEDETAIL,
    isSmall: true,
    keys: [right, enter],
    acts: ['slides next', 'result confirm'],
  },
  { scene: Scene.OBJECTIVEDETAIL, isSmall: true, noShow: true, keys: [right], acts: ['result next'] },
  { scene: Scene.PDFQUIT, keys: ['longTapConfirm'], acts: [] },
])('in scene $scene (small: $isSmall) the keys $keys do $acts', async row => {
  const { scene, isSmall = false, noShow = false, keys, acts } = row
  const done: string[] = []
  function host(name: string, currScene: Scene): void {
    // Notes host and action in order, so a key handed out twice leaves an extra entry.
    const act = (what: string) => () => done.push(`${name} ${what}`)
    usePresenterKeys({
      currScene,
      prev: act('prev'),
      next: act('next'),
      handlePresenterConfirm: act('confirm'),
      handleClosed: act('close'),
    })
  }
  function setup() {
    // All five hosts are present in every row, so a key that reaches the wrong one appears under
    // that host's name.
    useKeyDelivery()
    host('add-in', Scene.ADDINSCREENING)
    host('slides', Scene.PDFSCREENING)
    host('windowed', Scene.PDFQUIT)
    host('picker', Scene.UNLOCKPROBLEMFROMMOUSE)
    host('result', Scene.OBJECTIVEDETAIL)
    return () => null
  }
  const page = mount({ setup }, { global: { plugins: [router] } })
  onTestFinished(() => page.unmount())
  dispatch('setPdfURL', { url: 'blob:lecture', name: 'lecture.pdf' })
  dispatch('setFullscreen', !noShow)
  await expect.poll(() => state.fullscreen).toBe(!noShow)
  dispatch('setScene', scene)
  dispatch('setIsSmallWindow', isSmall)

  // No waiting between the keys: two equal ones in a single tick must both arrive, as in the
  // PDFSCREENING row.
  for (const key of keys) dispatch('setKeyCode', key)
  expect(done).toEqual(acts)
  // The code is reset even when no host takes the key.
  expect(state.keyCode).toBeNull()
})
