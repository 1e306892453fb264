import type Electron from 'electron'

/** What `electron/index.ts` and `chromium/index.ts` each provide. */
export interface Backend {
  electron: typeof Electron
  /** The origin of the client's own pages: a secure context, and the same at every start. */
  pageOrigin: string
  /** Serves a folder of the program, and the files that the user chooses, at `pageOrigin`. Call it before the app is ready. */
  servePages(folder: string): void
}
