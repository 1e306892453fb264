import type { BrowserWindow } from '@/shell'
import { lumo, type WindowKey } from '../lumo'

/** A window that lies above the slides. `windowModule` adds each one while it is open. */
interface Overlay {
  win: BrowserWindow
  /** Milliseconds after which it comes back to the top when another of our windows has been set above the slides. */
  raiseAfter?: number
  /** Places it anew, because the slides may have gone to another display. */
  followMain?(): void
}

const overlays = new Set<Overlay>()

export function addOverlay(overlay: Overlay): void {
  overlays.add(overlay)
  overlay.win.once('closed', () => overlays.delete(overlay))
}

/**
 * When another of our windows gets the focus or is set always-on-top, overlays drop below it, and only setting
 * always-on-top again raises them.
 */
function raise(win: BrowserWindow, delay: number): void {
  win.setAlwaysOnTop(false)
  setTimeout(() => win.isDestroyed() || win.setAlwaysOnTop(true, 'screen-saver'), delay)
}

export function raiseOverlay(key: WindowKey, delay: number): void {
  const win = lumo.windows[key]
  if (win) raise(win, delay)
}

export function raiseOverlays(): void {
  for (const { win, raiseAfter } of overlays) if (raiseAfter !== undefined) raise(win, raiseAfter)
}

export function placeOverlays(): void {
  for (const { followMain } of overlays) followMain?.()
}

/** For `setVisibleOnAllWorkspaces`: also above our own full screen. Without the second, the client hides for a moment. */
export const overFullScreen = { visibleOnFullScreen: true, skipTransformProcessType: true }

/** A window in full screen has a workspace of its own on macOS; the overlays follow it there. */
export function bringOverlaysToWorkspace(): void {
  for (const { win } of overlays) win.setVisibleOnAllWorkspaces(false, overFullScreen)
  setTimeout(() => {
    for (const { win } of overlays) win.setVisibleOnAllWorkspaces(true, overFullScreen)
  }, 500)
}
