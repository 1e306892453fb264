import { isMac } from '@/shared/platform'
import type { BrowserWindow } from '@/shell'

/** On Windows `win.isFullScreen()` stays false for a transparent window, so we keep track ourselves. */
const fullScreenWindows = new WeakSet<BrowserWindow>()

/** Windows in the animation out of full screen on macOS. */
const leaving = new WeakSet<BrowserWindow>()

/** On macOS the user can enter and leave full screen without us, and Electron's answer is right. */
export const isFullScreen = (win: BrowserWindow): boolean =>
  isMac() ? win.isFullScreen() : fullScreenWindows.has(win)

/** Use this, never `win.setFullScreen`. */
export function setFullScreen(win: BrowserWindow | undefined, flag: boolean): void {
  if (!win) return
  if (isMac()) {
    // Electron would wait for ever for such a window to enter full screen, and could not even close it.
    if (flag && win.isSimpleFullScreen()) win.setSimpleFullScreen(false)
    if (!flag && win.isFullScreen()) {
      leaving.add(win)
      win.once('leave-full-screen', () => leaving.delete(win))
    }
    // During the animation into full screen `isFullScreen()` is still false, so leaving is always passed on.
    if (!flag || !win.isFullScreen()) win.setFullScreen(flag)
    return
  }
  // Entering twice would make Electron forget the bounds to go back to.
  if (flag === fullScreenWindows.has(win)) return
  if (flag) fullScreenWindows.add(win)
  else fullScreenWindows.delete(win)
  // A window that is not resizable may refuse to change its size.
  const resizable = win.isResizable()
  if (!resizable) win.setResizable(true)
  win.setFullScreen(flag)
  if (!resizable) win.setResizable(false)
}

/**
 * Leaves full screen first on macOS. There a window in full screen can't be minimised or moved, and a hidden one leaves
 * a black screen behind.
 */
export function outOfFullScreen(win: BrowserWindow, action: () => void): void {
  if (!isMac() || !(win.isFullScreen() || leaving.has(win))) return action()
  win.once('leave-full-screen', () => win.isDestroyed() || action())
  setFullScreen(win, false)
}
