/*
 * Drives followSleep with a stand-alone event emitter as power monitor, an uptime the test sets
 * and a faked clock, so minutes of sleep pass at once.
 */
import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import { followSleep } from './sleep'

const system = vi.hoisted(() => ({ uptime: 5000, power: undefined as unknown as EventEmitter }))
vi.mock('node:os', () => ({ uptime: () => system.uptime }))
vi.mock('@/shell', () => ({ powerMonitor: (system.power = new EventEmitter()) }))

it('tells a long sleep from a short one, though timers stood still and the clock was put right', () => {
  vi.useFakeTimers()
  const onWake = vi.fn()
  const stop = followSleep(onWake)
  function sleep(seconds: number, clockCorrection = 0): void {
    system.power.emit('suspend')
    system.uptime += seconds
    vi.setSystemTime(Date.now() + 1000 * (seconds + clockCorrection))
    system.power.emit('resume')
  }
  // 170 s stays under the limit of 180 though the clock jumps ahead by 3770 s. Next, 190 s exceeds
  // it though the clock falls back by 3410 s.
  sleep(170, 3600)
  expect(onWake).toHaveBeenLastCalledWith(false)
  sleep(190, -3600)
  expect(onWake).toHaveBeenLastCalledWith(true)

  stop()
  sleep(190)
  expect(onWake).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
