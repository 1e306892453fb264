/** The transparent window in which danmu fly over the slides. */
export interface Channels {
  sends: {
    /** With `showOpen`, a new window starts with the notice that danmu are on. */
    'open-danmu-live': { showOpen: boolean }
    'close-danmu-live': void
  }
}
