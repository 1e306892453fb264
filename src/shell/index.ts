/**
 * The desktop shell under Electron's names. Inside Electron they are Electron's own; elsewhere they are
 * our Chromium shell, which has the part of the same API that the client uses.
 */
import type Electron from 'electron'
import { createRequire } from 'node:module'
import { chromiumShell } from './chromium'

const shell: typeof Electron = process.versions['electron']
  ? createRequire(import.meta.url)('electron')
  : chromiumShell

export const { app, BrowserWindow, ipcMain, screen, session, safeStorage, powerMonitor, net } = shell
export type BrowserWindow = Electron.BrowserWindow
export type BrowserWindowConstructorOptions = Electron.BrowserWindowConstructorOptions
export type Display = Electron.Display
export type IpcMainEvent = Electron.IpcMainEvent
export type IpcMainInvokeEvent = Electron.IpcMainInvokeEvent
export type Rectangle = Electron.Rectangle
export type WebContents = Electron.WebContents
