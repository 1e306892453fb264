/** The main window's title bar, and what the home and login pages ask of that window. */
export interface Channels {
  sends: {
    /** With `page`, leaves a running lesson and returns to the home layout instead of closing. */
    'win-close': { page?: 'teacher' | 'student' }
    'win-minimize': void
    'toggle-full-screen': boolean
    /** The whole work area, or 1040 by 640. */
    'toggle-maximize': boolean
    'index-win-resize': WindowCommand
    'login-win-show': void
    /** Without taking the focus, before class opening is shown. */
    'pre-index-class-open': void
    /** Opens an address in the system's browser. Only web addresses are accepted. */
    'open-external': string
  }
  notices: {
    'refresh-index': void
  }
}

/** What "index-win-resize" does to the main window, or to the settings window for "setting-…". */
export type WindowCommand =
  | { type: 'index-mini' | 'setting-mini' }
  | { type: 'index-close'; params: { alwaysOnTop: boolean } }
  | { type: 'setting-max'; params: boolean }
  | { type: 'main-resize'; params: { width: number; height: number } }
