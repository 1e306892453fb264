/*
 * Adjusts the main window's level, focus and mouse handling on request. Both handlers for the main
 * window do nothing while it doesn't exist, and raise the overlays last, because showing or
 * focusing the window can put it above them.
 */
import { isMac } from '@/shared/platform'
import { lumo } from '../lumo'
import { letMouseThrough } from '../windows/mouse-through'
import { raiseOverlays } from '../windows/overlays'
import { listen } from './answer'

/** Channels for the windows' stacking order and click-through during a slide show. */
export function answerWindowLayers(): void {
  listen('set-always-top', ({ alwaysOnTop }) => {
    const { win } = lumo.main
    if (!win) return
    lumo.main.setOnTop(alwaysOnTop)
    win.setMinimizable(!alwaysOnTop)
    win.setMovable(!alwaysOnTop)
    // Leaving the top level ends here: the window is neither shown nor are the overlays raised.
    if (!alwaysOnTop) return
    // Shows the window without activating it, so the keyboard stays with the program in front.
    win.showInactive()
    raiseOverlays()
  })

  listen('toggle-win-focus', ({ focus }) => {
    const { win } = lumo.main
    if (!win) return
    if (focus) {
      if (isMac()) win.show()
      win.focus()
    } else {
      // Giving up the focus must not let the window sink behind the others, so it is put on top
      // first.
      lumo.main.setOnTop(true)
      win.showInactive()
    }
    raiseOverlays()
  })

  listen('set-ignore-mouse-events', ({ ignore }, sender) => letMouseThrough(sender, ignore))
}
