import type { BrowserWindow } from '@/shell'

/** The native window handle, with which the presentation add-in raises it. */
export const nativeHandle = (win: BrowserWindow): number => win.getNativeWindowHandle().readUInt32LE(0)

/** Our Chromium shell knows the handle only once the window has opened; Electron knows it at once. */
export function whenHandleIsKnown(win: BrowserWindow, use: (handle: number) => void): void {
  if (win.isDestroyed()) return
  const handle = nativeHandle(win)
  if (handle) use(handle)
  else win.once('ready-to-show', () => use(nativeHandle(win)))
}
