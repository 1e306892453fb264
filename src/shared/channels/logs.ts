/** The log files. */
export interface Channels {
  sends: {
    /** A line of a page's console for the log file that all windows share. Secrets are masked already. */
    'renderer-log': { level: 'info' | 'error'; text: string }
  }
  calls: {
    'get-log-path': () => string | null
    /** Opens the folder of the log files. */
    'open-logs': () => string | null
    /** Asks for a folder to save "LumoraLog.zip" in. Null if the dialog is cancelled, empty if it can't be saved. */
    'export-logs': () => string | null
  }
}
