/** What differs between the two places in which the screenshot tool runs. */
export interface ScreenshotVariant {
  /** Asks for the lecture companion, and offers the AI buttons if it answers. */
  hasCompanion: boolean
  /** A selection on another display also darkens this one and ends its magnifier. */
  darkensWhenDisabled: boolean
  outlineWidth: number
  /** The handles show during the first drag too, and the tool bar can be dragged before the pen is on. */
  isArmedEarly: boolean
  /** On closing, the page itself asks the add-in to take the focus. */
  activatesAddin: boolean
  /** The next shot finds the tool bar where it was dragged to. */
  keepsToolPosition: boolean
  /** After sending, in milliseconds. */
  toastDuration: number
  closeDelay: number
}

/** In a window of its own on each display. */
export const inOwnWindow: ScreenshotVariant = {
  hasCompanion: true,
  darkensWhenDisabled: true,
  outlineWidth: 1,
  isArmedEarly: false,
  activatesAddin: true,
  keepsToolPosition: false,
  toastDuration: 1000,
  closeDelay: 1050,
}

/** As a route of the main window. */
export const inMainWindow: ScreenshotVariant = {
  hasCompanion: false,
  darkensWhenDisabled: false,
  outlineWidth: 3,
  isArmedEarly: true,
  activatesAddin: false,
  keepsToolPosition: true,
  toastDuration: 2000,
  closeDelay: 2000,
}
