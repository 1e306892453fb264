// @vitest-environment jsdom
import { eventBus } from '@/renderer/common/event-bus'
import type { PushStats } from '@/shared/live-engine'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import LiveStats from './live-stats.vue'

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this function by
 * then.
 */
const send = vi.hoisted(() => vi.fn())
// `usePushStats` sends the unload message on `win32` only, so the last test depends on this
// platform.
vi.mock('@/renderer/common/bridge', () => ({ bridge: { platform: 'win32', send } }))
await connectStore(inMemoryPage(createMasterStore()).bridge)
enableAutoUnmount(afterEach)

function report(stats: Partial<PushStats>): Promise<void> {
  eventBus.emit('LIVE_SETTING', {
    command: 'PushStats',
    val: { stats: { duration: 0, ...stats } as PushStats },
  })
  // Vue updates the DOM asynchronously, so the text can be checked only after this tick.
  return nextTick()
}

it.each([
  [2, 3, '流畅'],
  [3, 2, '拥堵'],
  [5, 1, '拥堵'],
  [6, 0, '异常'],
  [7, 0, '未知'],
])('shows the quality %i with %i arcs as %s', async (quality, arcs, label) => {
  const strip = mount(LiveStats)
  eventBus.emit('LIVE_SETTING', { command: 'NetworkQuality', val: { quality } })
  await nextTick()
  expect(strip.findAll('.lit')).toHaveLength(arcs)
  expect(strip.text()).toContain(label)
})

// 65 s read as 00:01:05, and a missing processor figure counts as 0. 360,000 s are 100 hours,
// which widens the hours to three digits, and 130 % is capped at 100.
it.each([
  [{ duration: 65 }, /00:01:05.*CPU:0%/],
  [{ duration: 360_000, cpu_app_usage: 130 }, /100:00:00.*CPU:100%/],
])('shows the report %o', async (stats, text) => {
  const strip = mount(LiveStats)
  await report(stats)
  expect(strip.text()).toMatch(text)
})

it('unloads the input hook once, above 99 % of the processor', async () => {
  mount(LiveStats)
  // Exactly 99 does not pass the limit, and full memory alone only logs.
  await report({ cpu_total_usage: 99, memory_total_usage: 100 })
  expect(send).not.toHaveBeenCalled()
  // Both reports exceed 99, but the flag set by the first suppresses a second message.
  await report({ cpu_total_usage: 99.5 })
  await report({ cpu_total_usage: 100 })
  expect(send.mock.calls).toEqual([['unload-hook']])
})
