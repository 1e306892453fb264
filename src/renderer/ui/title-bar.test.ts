// @vitest-environment jsdom
import { Roles } from '@/shared/constants'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import CustomBarMac from './custom-bar-mac.vue'
import CustomBarWin from './custom-bar-win.vue'

/**
 * `vi.mock` is lifted above the imports, so the spy that its factory uses has to be lifted too; a
 * plain `const` would not be initialised yet.
 */
const sent = vi.hoisted(() => vi.fn())
vi.mock('@/renderer/common/bridge', () => ({ bridge: { platform: 'win32', send: sent } }))

const page = { template: '<main />' }
const router = createRouter({
  history: createMemoryHistory(),
  routes: ['/index', '/teacher'].map(path => ({ path, component: page })),
})
const bar = (component: typeof CustomBarMac | typeof CustomBarWin, props = {}) =>
  mount(component, { props, global: { plugins: [router] } })

/**
 * One store serves all tests here, so the lesson cases below set each field that they depend on.
 */
const { bridge } = inMemoryPage(createMasterStore())
await connectStore(bridge)
const { state, dispatch } = useStore()

// A case that leaves the lesson ends at `/index`; starting from `/teacher` makes the next redirect
// visible.
beforeEach(async () => {
  sent.mockClear()
  await router.push('/teacher')
})

it.each([
  {
    name: 'macOS',
    component: CustomBarMac,
    first: '最大化',
    channel: 'toggle-full-screen',
    values: [true, false],
  },
  {
    name: 'Windows',
    component: CustomBarWin,
    first: '最大化',
    channel: 'toggle-maximize',
    values: [true, false],
  },
  {
    name: 'Windows in a lesson, which opens enlarged',
    component: CustomBarWin,
    props: { needShadow: true },
    first: '还原',
    channel: 'toggle-maximize',
    values: [false, true],
  },
])('enlarges the window: $name', async ({ component, props, first, channel, values }) => {
  const shown = bar(component, props)
  await shown.get(`[aria-label=${first}]`).trigger('click')
  // The click flips the flag and this direct call flips it back. In a lesson it starts as true, so
  // false and then true are sent.
  shown.vm.handleMaximizeWindow()
  expect(sent.mock.calls).toEqual(values.map(value => [channel, value]))
  expect(shown.vm.fullScreen).toBe(values[1])
})

it('leaves the work to a host that listens', async () => {
  const onClose = vi.fn()
  const shown = bar(CustomBarWin, { customClose: true, onClose })
  await shown.get('[aria-label=关闭]').trigger('click')
  await shown.get('[aria-label=最小化]').trigger('click')
  expect(onClose).toHaveBeenCalledOnce()
  // Close sends nothing, because a listener takes precedence over `customClose`. Minimize has no
  // listener here and so still reaches the bridge.
  expect(sent.mock.calls).toEqual([['win-minimize']])
})

it.each([
  { name: 'a teacher is asked whether the lesson ends', role: Roles.TEACHER, leaves: false },
  { name: 'a student leaves', role: Roles.STUDENT, leaves: true },
  { name: 'an auditor leaves', role: Roles.AUDITORS, leaves: true },
  { name: 'a teacher who only watches leaves', role: Roles.TEACHER, observes: true, leaves: true },
])('closes a lesson: $name', async ({ role, observes = false, leaves }) => {
  // Lowered first, so that a true found at the end comes from this case's click.
  dispatch('setVisibleEndLesson', false)
  dispatch('setRole', role)
  dispatch('student/setObserverMode', observes)
  // The close handler reads the role at the moment of the click, so the click has to wait until
  // the new role has arrived.
  await vi.waitFor(() => expect(state.role).toBe(role))
  await bar(CustomBarMac, { customClose: true }).get('[aria-label=关闭]').trigger('click')
  // The handler does not await `router.replace`, so the path changes some time after the click.
  await vi.waitFor(() => {
    expect(sent.mock.calls).toEqual(leaves ? [['win-close', { page: 'student' }]] : [])
    expect(state.visibleEndLesson).toBe(!leaves)
    expect(router.currentRoute.value.path).toBe(leaves ? '/index' : '/teacher')
  })
})
