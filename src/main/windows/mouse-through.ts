import type { BrowserWindow } from '@/shell'
import { lumo } from '../lumo'
import { doubleClickTime } from '../pages'

let keeping: NodeJS.Timeout | undefined

/** Lets the mouse through a window to what is below it, such as the slide show, or takes it back. */
export function letMouseThrough(win: BrowserWindow, ignore: boolean, forward: boolean): void {
  lumo.isPenetrate = ignore
  if (!keeping) win.setIgnoreMouseEvents(ignore, { forward })
}

/**
 * Call this when a click closes a window that lies over the slide show: the second click of a double click would
 * turn the slide, so the main window takes it.
 */
export function keepSecondClick(): void {
  const { win } = lumo.main
  if (!win) return
  win.setIgnoreMouseEvents(false)
  clearTimeout(keeping)
  keeping = setTimeout(() => {
    keeping = undefined
    if (!win.isDestroyed()) win.setIgnoreMouseEvents(lumo.isPenetrate, { forward: lumo.isPenetrate })
  }, doubleClickTime)
}
