import type { NormalSet } from '../records/settings'

/** The settings and credits windows, and the settings that the main process acts on. */
export interface Channels {
  sends: {
    'index-open-setting': SettingWindow
    'index-close-setting': void
    'index-update-normalset': Partial<NormalSet>
    'toggle-laser-shortcut': void
    'toggle-screenshot-shortcut': void
    /** Index of an edition; 4294967295 clears the choice. */
    'change-default-server': { defaultServer: number }
    'show-thank-win': void
    'close-thank-win': void
  }
  calls: {
    /** Writes changed settings to the disk; false if it is full, for example. */
    'save-settings': () => boolean
    /** Index of the server that this computer was set up for; -1 for none. Windows only. */
    'get-default-server': () => number
    'index-fetch-version': () => string
    /** The operating system's release string. */
    'system-version': () => string
    /** The settings page has rendered: removes its loading view. */
    'stop-loading-view': () => void
  }
}

/** The settings window opens on a route of the teacher page. */
export interface SettingWindow {
  router?: string
  query?: Record<string, string | number>
  /** "addin": shown without taking the focus. */
  from?: string
}
