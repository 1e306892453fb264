import type { BrowserWindow } from '@/shell'

/** The native window handle, with which the presentation add-in raises it. */
export const nativeHandle = (win: BrowserWindow): number => win.getNativeWindowHandle().readUInt32LE(0)
