import type { Id } from '../records/id'

/** The window that shows a lesson's web page. */
export interface Channels {
  sends: {
    'open-webview': { lessonId: Id }
    'close-webview': void
    'minimize-webview': void
    /** The whole work area, or 840 by 640. */
    'maximize-webview': boolean
    'fullscreen-webview': boolean
  }
}
