/** The system-wide mouse hook, for touch screens during the add-in's slide show. */
export interface Channels {
  sends: {
    'add-iohook': void
    /** Pauses the hook until the next "add-iohook". */
    'stop-iohook': void
    /** Stops it for the rest of the run. */
    'unload-hook': void
  }
  notices: {
    /**
     * A click anywhere on the desktop while click-through is on. `x` and `y` are the desktop's physical pixels;
     * `clientX` and `clientY` are the same point in the page, and outside it for a click on another display.
     */
    'mouse-down-point': { type: 'mouseclick'; x: number; y: number; clientX: number; clientY: number }
  }
}
