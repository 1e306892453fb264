/**
 * The desktop shell under Electron's names. Inside Electron they are Electron's own; elsewhere they are
 * our Chromium shell, which has the part of the same API that the client uses.
 */
import type Electron from 'electron'
import { electronBackend } from './electron'
import { serveChosenFile, type ChosenFile } from './page-files'

export { answerPages } from './page-files'

const backend = process.versions['electron']
  ? electronBackend()
  : (await import('./chromium')).chromiumBackend

export const {
  app,
  autoUpdater,
  BrowserWindow,
  clipboard,
  crashReporter,
  desktopCapturer,
  dialog,
  globalShortcut,
  ipcMain,
  Menu,
  net,
  powerMonitor,
  powerSaveBlocker,
  safeStorage,
  screen,
  session,
  shell,
  systemPreferences,
} = backend.electron

export const { pageOrigin, servePages } = backend

/** The URL of a file of the program, given by its path in the program's folder. See `servePages`. */
export const programAddress = (file: string): string => `${pageOrigin}/${encodeURI(file)}`

/** The URL at which the client's pages, and nobody else, can read a file that the user has chosen. */
export const chosenFileAddress = (file: ChosenFile): string => pageOrigin + serveChosenFile(file)

export type BrowserWindow = Electron.BrowserWindow
export type BrowserWindowConstructorOptions = Electron.BrowserWindowConstructorOptions
export type Cookie = Electron.Cookie
export type Display = Electron.Display
export type IpcMainEvent = Electron.IpcMainEvent
export type IpcMainInvokeEvent = Electron.IpcMainInvokeEvent
export type MenuItemConstructorOptions = Electron.MenuItemConstructorOptions
export type OpenDialogOptions = Electron.OpenDialogOptions
export type Rectangle = Electron.Rectangle
export type Session = Electron.Session
export type Streams = Electron.Streams
export type WebContents = Electron.WebContents
export type WebPreferences = Electron.WebPreferences
