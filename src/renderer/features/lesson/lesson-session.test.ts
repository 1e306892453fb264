// @vitest-environment jsdom
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { provideLessonSession, useLessonSession, type LessonHost, type LessonSession } from './lesson-session'

// Vitest hoists this above the imports, so the session gets the stub. `on` returns a function
// because callers expect one for unsubscribing.
vi.mock('@/renderer/common/bridge', () => ({ bridge: { clearCache() {}, on: () => () => {} } }))
await connectStore(inMemoryPage(createMasterStore()).bridge)
afterEach(() => vi.useRealTimers())

type Layer = (session: LessonSession) => void

/**
 * Each setup runs in a child component of its own, below the one that provides the session.
 * Setting `shown.value[index]` to false therefore unmounts that layer alone, and with it what it
 * registered.
 */
function mountPage(...setups: Layer[]) {
  let host!: LessonHost
  const shown = ref(setups.map(() => true))
  const layers = setups.map(setup =>
    defineComponent(() => {
      setup(useLessonSession())
      return () => null
    }),
  )
  mount(
    defineComponent(() => {
      host = provideLessonSession(5)
      return () => layers.map((layer, index) => shown.value[index] && h(layer))
    }),
  )
  return { host, shown }
}

it('runs the leave steps of mounted layers once and in order, past one that fails or hangs', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const done: string[] = []
  const { host, shown } = mountPage(
    ({ onLeave }) => onLeave(() => void done.push('unmounted')),
    ({ onLeave }) => onLeave(reason => void done.push(reason)),
    ({ onLeave }) => onLeave(() => Promise.reject(new Error('failed'))),
    ({ onLeave }) => onLeave(() => new Promise(() => {})),
    ({ onLeave }) => onLeave(() => void done.push('last')),
  )
  // Its step goes with the layer, so 'unmounted' must never appear in `done`.
  shown.value[0] = false
  await flushPromises()
  vi.useFakeTimers()
  // The second call gets the promise of the first, so the steps see 'quit' and never 'finished'.
  const leaving = Promise.all([host.runLeaveSteps('quit'), host.runLeaveSteps('finished')])
  await vi.advanceTimersByTimeAsync(4999)
  // The rejected step has been passed, but the hanging one still holds up 'last'; the next
  // millisecond completes its 5000.
  expect(done).toEqual(['quit'])
  await vi.advanceTimersByTimeAsync(1)
  await leaving
  expect(done).toEqual(['quit', 'last'])
})

it('tells a component that mounts late that the lesson is ready, and skips work that ends after leaving', async () => {
  const [ready, continued] = [vi.fn(), vi.fn()]
  const { host, shown } = mountPage(({ onReady }) => onReady(ready))
  shown.value[0] = false
  await flushPromises()
  host.readyLesson.value = { lessonId: 5 }
  await flushPromises()
  expect(ready).not.toHaveBeenCalled()
  // The lesson was ready before this mount, so only the immediate run of `onReady` can deliver it.
  shown.value[0] = true
  await flushPromises()
  expect(ready.mock.calls).toEqual([[{ lessonId: 5 }]])

  void host.whileInLesson(Promise.resolve()).then(continued)
  // Leaving begins synchronously, before the resolved promise's callback runs. `whileInLesson`
  // then finds the session inactive and never settles.
  await host.runLeaveSteps('exit')
  await flushPromises()
  expect(continued).not.toHaveBeenCalled()
})
