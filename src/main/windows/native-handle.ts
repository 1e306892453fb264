import type { BrowserWindow } from '@/shell'

/** The system's own number for a window, by which the presentation add-in raises it. */
export const nativeHandle = (win: BrowserWindow): number => win.getNativeWindowHandle().readUInt32LE(0)
