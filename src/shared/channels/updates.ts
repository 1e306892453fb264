import type { UpdateMessage } from '../records/update'

/** New versions. The updater reports its progress on "update-msg". */
export interface Channels {
  sends: {
    'start-check-update': void
    /** Downloads the full installer, which runs on quit. During a lesson it is deferred until the lesson ends. */
    'download-update': void
    'cancel-download': void
    /** Does nothing before the download is complete and verified. */
    'app-install': void
    /** Replaces the program's folder only and restarts the client. */
    'app-partupdates': void
  }
  calls: {
    /** Starts a check that reports to the window of that name. */
    'check-for-updater': (options: { winName: string }) => void
  }
  notices: {
    'app-version': { version: string }
    'update-msg': UpdateMessage
    /** The program's folder has been replaced; the client restarts in a moment. */
    partUpdateReady: void
  }
}
