/*
 * Gathers the shell's modules into one object that stands in for `electron`, and exports it with
 * the page server as a backend. Looking up a module that is not in `parts` yields a placeholder
 * that throws once it is used.
 */
import type Electron from 'electron'
import type { Backend } from '../backend'
import { app } from './app'
import { ShellBrowserWindow } from './browser-window'
import { clipboard } from './clipboard'
import { desktopCapturer } from './desktop-capturer'
import { dialog } from './dialog'
import { globalShortcut } from './global-shortcut'
import { ipcMain } from './ipc-main'
import { net } from './net'
import { pageOrigin, servePages } from './page-server'
import { safeStorage } from './safe-storage'
import { screen } from './screen'
import { session } from './session'
import * as system from './system'

/**
 * `system` is spread first, so a module named below wins over an export of the same name.
 */
const parts: Record<string, unknown> = {
  ...system,
  app,
  BrowserWindow: ShellBrowserWindow,
  clipboard,
  desktopCapturer,
  dialog,
  globalShortcut,
  ipcMain,
  net,
  safeStorage,
  screen,
  session,
}

/** An unimplemented Electron module throws when it is used, not when it is imported. */
function missing(name: string): unknown {
  // As the `construct` trap this receives the argument list as `member`, which is no string, so
  // the message names just the module.
  const complain = (_target: unknown, member?: unknown) => {
    const what = typeof member === 'string' ? `${name}.${member}` : name
    throw new Error(`The Chromium shell has no ${what}; add it to src/shell/chromium`)
  }
  // The target is a function because a proxy can be called or constructed only if its target can.
  return new Proxy(function () {}, { get: complain, apply: () => complain(name), construct: complain })
}

const electron = new Proxy(parts, {
  get: (_parts, name: string) => parts[name] ?? missing(name),
}) as unknown as typeof Electron

export const chromiumBackend: Backend = { electron, pageOrigin, servePages }
