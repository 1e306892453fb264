import { screen, type BrowserWindow } from '@/shell'
import { notify } from '../channels/answer'
import { lumo } from '../lumo'
import { doubleClickTime } from '../pages'
import { isWithin } from './within-area'

/** In milliseconds. A control that the mouse has just reached must take the click. */
const pointerInterval = 20

let keeping: NodeJS.Timeout | undefined
let following: NodeJS.Timeout | undefined

function apply(win: BrowserWindow, ignore: boolean): void {
  win.setIgnoreMouseEvents(ignore, { forward: ignore })
  clearInterval(following)
  if (ignore) following = followPointer(win)
}

/**
 * Tells the page where the mouse is. Electron forwards the moves, but on Windows not to a page that has been loaded again
 * (electron#49982), nor while a program with administrator rights is in front.
 */
function followPointer(win: BrowserWindow): NodeJS.Timeout {
  // It rests where a finger has touched last, which no longer counts.
  let last = screen.getCursorScreenPoint()
  return setInterval(() => {
    if (win.isDestroyed()) return clearInterval(following)
    const { x, y } = screen.getCursorScreenPoint()
    if (x === last.x && y === last.y) return
    last = { x, y }
    const area = win.getContentBounds()
    // Beside it, on the laptop for instance, the mouse says nothing of who gets the next tap on the slide.
    if (!isWithin(area, { x, y, width: 1, height: 1 })) return
    notify(win, 'mouse-move-point', { clientX: x - area.x, clientY: y - area.y })
  }, pointerInterval)
}

/** Lets the mouse through a window to what is below it, such as the slide show, or takes it back. */
export function letMouseThrough(win: BrowserWindow, ignore: boolean): void {
  lumo.isPenetrate = ignore
  if (!keeping) apply(win, ignore)
}

/**
 * Call this when a click closes a window that lies over the slide show: the second click of a double click would
 * turn the slide, so the main window takes it.
 */
export function keepSecondClick(): void {
  const { win } = lumo.main
  if (!win) return
  apply(win, false)
  clearTimeout(keeping)
  keeping = setTimeout(() => {
    keeping = undefined
    if (!win.isDestroyed()) apply(win, lumo.isPenetrate)
  }, doubleClickTime)
}
