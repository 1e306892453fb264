/** Stacking, focus and click-through of windows during a slide show. */
export interface Channels {
  sends: {
    'set-always-top': { alwaysOnTop: boolean }
    'toggle-win-focus': { focus: boolean }
    /** Clicks on the sending window reach what is below; with `forward` its page still sees the pointer move. */
    'set-ignore-mouse-events': { ignore: boolean; forward?: boolean }
  }
}
