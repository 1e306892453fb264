/**
 * The desktop shell under Electron's names. Inside Electron they are Electron's own; elsewhere they are
 * our Chromium shell, which has the part of the same API that the client uses.
 */
import type Electron from 'electron'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromiumShell } from './chromium'
import { pageOrigin } from './chromium/page-server'

const electron: typeof Electron = process.versions['electron']
  ? createRequire(import.meta.url)('electron')
  : chromiumShell

export const {
  app,
  BrowserWindow,
  crashReporter,
  desktopCapturer,
  dialog,
  globalShortcut,
  ipcMain,
  Menu,
  net,
  powerMonitor,
  safeStorage,
  screen,
  session,
  shell,
  systemPreferences,
} = electron

/** The address under which a window shows a file of the program after `loadFile`. */
export const programAddress = (file: string): string =>
  process.versions['electron']
    ? pathToFileURL(join(app.getAppPath(), file)).href
    : new URL(file, `${pageOrigin}/`).href

export type BrowserWindow = Electron.BrowserWindow
export type BrowserWindowConstructorOptions = Electron.BrowserWindowConstructorOptions
export type Cookie = Electron.Cookie
export type Display = Electron.Display
export type IpcMainEvent = Electron.IpcMainEvent
export type IpcMainInvokeEvent = Electron.IpcMainInvokeEvent
export type MenuItemConstructorOptions = Electron.MenuItemConstructorOptions
export type Rectangle = Electron.Rectangle
export type WebContents = Electron.WebContents
export type WebPreferences = Electron.WebPreferences
