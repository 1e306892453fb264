import type { ProcessMessage } from '../process-messages'

/** The screenshot windows, the window of the pointer tools, and screen capture. */
export interface Channels {
  sends: {
    'enable-screenshot': void
    'screenshot-has-ready': OnDisplay
    /** A selection has started on this display, or `isDone`: its picture has been sent. */
    'screenshot-select-screen': OnDisplay & { isDone?: boolean }
    'screenshot-focus': OnDisplay
    /** With `isRestoreLesson`, the default, a running slide show gets the focus back. */
    'close-screenshot': { isRestoreLesson?: boolean } | undefined
    'send-msg-to-screenshot': ProcessMessage<'screenshot'>
    'open-laser': void
    'close-laser': void
    'toggle-laser': LaserSize
    /** A key that the pointer tools don't use: it is for the show below them. */
    'press-key': { keyCode: number }
    /** Escape was pressed on the pointer tools' button: ends the slide show. */
    'endshow-laser': void
  }
  calls: {
    DESKTOP_CAPTURER_GET_SOURCES: (options: {
      types: ('screen' | 'window')[]
      thumbnailSize: { width: number; height: number }
    }) => CaptureSource[]
  }
  notices: {
    /** To a screenshot window that is shown again. */
    'allow-screenshot': void
    'screenshot-select-screen': OnDisplay & { isDone?: boolean }
    /** To the screenshot windows, just before they are hidden. */
    'screenshot-reset': void
    /** To the main window, during the add-in's slide show only. */
    'screenshot-open': void
    'screenshot-close': void
  }
}

/** A screenshot page reads its display's id from its address, so it is text. */
export interface OnDisplay {
  displayId: string
}

/** The button, the button with its menu, or with neither flag the whole display. */
export interface LaserSize {
  isSmall?: boolean
  showMenu?: boolean
}

export interface CaptureSource {
  id: string
  name: string
  /** Empty for a window. */
  display_id: string
  /** A PNG data URL; empty if there is no picture. */
  thumbnail: string
}
