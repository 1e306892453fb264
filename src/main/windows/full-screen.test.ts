import type { BrowserWindow } from '@/shell'
import { expect, it } from 'vitest'
import { isFullScreen, setFullScreen } from './full-screen'

it.skipIf(process.platform === 'darwin')(
  'enters and leaves full screen once, although the window is locked and denies it',
  () => {
    let resizable = false
    const changes: boolean[] = []
    const win = {
      isFullScreen: () => false,
      isResizable: () => resizable,
      setResizable: (flag: boolean) => void (resizable = flag),
      setFullScreen: (flag: boolean) => void (resizable && changes.push(flag)),
    } as BrowserWindow

    for (const flag of [false, true, true]) setFullScreen(win, flag)
    expect(isFullScreen(win)).toBe(true)
    setFullScreen(win, false)
    expect({ changes, resizable }).toEqual({ changes: [true, false], resizable: false })
  },
)
