/** Stacking, focus and click-through of windows during a slide show. */
export interface Channels {
  sends: {
    'set-always-top': { alwaysOnTop: boolean }
    'toggle-win-focus': { focus: boolean }
    /** Makes the sending window click-through. */
    'set-ignore-mouse-events': { ignore: boolean }
  }
  notices: {
    /** The mouse has moved while clicks go through the window, and the page may get no event of it. */
    'mouse-move-point': { clientX: number; clientY: number }
  }
}
