/*
 * Checks how a window goes into full screen and out of it, with hand-made windows that record the
 * calls they get. Off macOS the module's own record of windows decides, whatever the window
 * answers; on macOS an action waits for the window's event.
 */
import type { BrowserWindow } from '@/shell'
import { EventEmitter } from 'node:events'
import { afterEach, expect, it, vi } from 'vitest'
import { isFullScreen, outOfFullScreen, setFullScreen } from './full-screen'

afterEach(() => vi.unstubAllEnvs())

it.skipIf(process.platform === 'darwin')(
  'enters and leaves full screen once, although the window denies it',
  () => {
    const changes: boolean[] = []
    const win = {
      isFullScreen: () => false,
      setFullScreen: (flag: boolean) => void changes.push(flag),
    } as BrowserWindow

    // The first false asks for what already holds and the second true repeats the first, so only
    // one of the three calls reaches the window.
    for (const flag of [false, true, true]) setFullScreen(win, flag)
    expect(isFullScreen(win)).toBe(true)
    setFullScreen(win, false)
    expect(changes).toEqual([true, false])
  },
)

it('on macOS waits until a window is out of full screen, and takes one out of simple full screen first', () => {
  vi.stubEnv('LUMORA_PLATFORM', 'darwin')
  const done: string[] = []
  let isFull = true
  const win = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    isFullScreen: () => isFull,
    isSimpleFullScreen: () => !isFull,
    setFullScreen: (flag: boolean) => void done.push(`full screen ${flag}`),
    setSimpleFullScreen: (flag: boolean) => void done.push(`simple full screen ${flag}`),
  }) as unknown as BrowserWindow

  outOfFullScreen(win, () => done.push('hide'))
  // The animation goes on.
  isFull = false
  // The leaving that the first call began is still tracked, so this action queues behind 'hide',
  // although the window already denies being full screen.
  outOfFullScreen(win, () => done.push('minimize'))
  expect(done).not.toContain('minimize')
  win.emit('leave-full-screen')
  expect(done.slice(-2)).toEqual(['hide', 'minimize'])

  done.length = 0
  // With `isFull` false the window now claims simple full screen, which has to end before the real
  // one begins.
  setFullScreen(win, true)
  expect(done).toEqual(['simple full screen false', 'full screen true'])
})
