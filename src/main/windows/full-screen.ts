import { isMac } from '@/shared/platform'
import type { BrowserWindow } from '@/shell'

/** On Windows `win.isFullScreen()` stays false for a transparent window, so we keep track ourselves. */
const fullScreenWindows = new WeakSet<BrowserWindow>()

interface Animation {
  into: boolean
  /** What waits until the window is out of it. Entering it anew drops that. */
  waiting: (() => void)[]
}

/**
 * Windows that macOS moves into full screen or out of it, which takes most of a second. Meanwhile it ignores sizes and
 * minimising, and brings a hidden window back.
 */
const animations = new WeakMap<BrowserWindow, Animation>()
/** macOS doesn't tell if it has refused. */
const longestAnimation = 3000

export const isAnimated = (win: BrowserWindow): boolean => animations.has(win)

/** Also on the way there. On macOS the user can enter and leave full screen without us, and Electron's answer is right. */
export const isFullScreen = (win: BrowserWindow): boolean =>
  isMac() ? (animations.get(win)?.into ?? win.isFullScreen()) : fullScreenWindows.has(win)

function followAnimation(win: BrowserWindow, into: boolean): void {
  const waiting = (!into && animations.get(win)?.waiting) || []
  const animation = { into, waiting }
  animations.set(win, animation)
  const end = () => {
    if (animations.get(win) !== animation) return
    animations.delete(win)
    if (!win.isDestroyed()) for (const action of waiting) action()
  }
  if (into) win.once('enter-full-screen', end)
  else win.once('leave-full-screen', end)
  setTimeout(end, longestAnimation)
}

/** Use this, never `win.setFullScreen`. */
export function setFullScreen(win: BrowserWindow | undefined, flag: boolean): void {
  if (!win) return
  if (isMac()) {
    // Electron would wait for ever for such a window to enter full screen, and could not even close it.
    if (flag && win.isSimpleFullScreen()) win.setSimpleFullScreen(false)
    const changes = flag !== isFullScreen(win)
    if (changes) followAnimation(win, flag)
    // The user may have begun to enter it, which nothing tells before the end, so leaving is always passed on.
    if (changes || !flag) win.setFullScreen(flag)
    return
  }
  // Entering twice would make Electron forget the bounds to go back to.
  if (flag === fullScreenWindows.has(win)) return
  if (flag) fullScreenWindows.add(win)
  else fullScreenWindows.delete(win)
  win.setFullScreen(flag)
}

/**
 * Leaves full screen first on macOS. There a window in full screen can't be minimised or moved, and a hidden one leaves
 * a black screen behind.
 */
export function outOfFullScreen(win: BrowserWindow, action: () => void): void {
  if (!isMac()) return action()
  setFullScreen(win, false)
  const animation = animations.get(win)
  if (animation) animation.waiting.push(action)
  else action()
}
