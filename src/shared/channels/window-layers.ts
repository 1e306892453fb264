/** Stacking, focus and click-through of windows during a slide show. */
export interface Channels {
  sends: {
    'set-always-top': { alwaysOnTop: boolean }
    'toggle-win-focus': { focus: boolean }
    /** Makes the sending window click-through; with `forward` its page still gets pointer moves. */
    'set-ignore-mouse-events': { ignore: boolean; forward?: boolean }
  }
}
