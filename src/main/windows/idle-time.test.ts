/*
 * Runs the idle watcher on fake timers, with a system idle time that is counted from `touchedAt`.
 * Changing `shareddesktop` in the store starts or stops its minute timer, which the timer counts
 * show.
 */
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { createLumo, lumo, type Lumo } from '../lumo'
import { followIdleTime } from './idle-time'

let touchedAt = 0
vi.mock('@/shell', () => ({
  powerMonitor: { getSystemIdleTime: () => (Date.now() - touchedAt) / 1000 },
}))

it('a teacher has left a shared computer after 15 minutes without mouse, keyboard or lesson', () => {
  vi.useFakeTimers()
  createLumo({ from: undefined, store: createMasterStore(), main: {} as Lumo['main'], addinQueue: [] })
  const share = (shareddesktop: boolean) => lumo.store.dispatch('setNormalSet', { shareddesktop })
  const pass = (minutes: number) => vi.advanceTimersByTime(minutes * 60_000)
  const onLeft = vi.fn()
  let isInUse = false
  touchedAt = Date.now()
  const stop = followIdleTime({ isInUse: () => isInUse, onLeft })
  pass(20)
  expect(vi.getTimerCount()).toBe(0)

  share(true)
  touchedAt = Date.now()
  pass(14)
  touchedAt = Date.now()
  pass(14)
  // A lesson that is led from the phone.
  isInUse = true
  pass(30)
  isInUse = false
  // The mouse has rested for 58 minutes by the end of this, but the last check during the lesson
  // renewed the time of use. Only 14 minutes count, 840 of the 900 seconds.
  pass(14)
  expect(onLeft).not.toHaveBeenCalled()
  pass(1)
  expect(onLeft).toHaveBeenCalledOnce()

  share(false)
  expect(vi.getTimerCount()).toBe(0)
  share(true)
  stop()
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})
