import { lumo, type WindowKey } from '../lumo'

/**
 * Overlays lie above the slides. When another of our windows gets the focus or is set always-on-top, they
 * drop below it, and only setting always-on-top again raises them.
 */
export function raiseOverlay(key: WindowKey, delay: number): void {
  lumo.windows[key]?.setAlwaysOnTop(false)
  setTimeout(() => lumo.windows[key]?.setAlwaysOnTop(true, 'screen-saver'), delay)
}

export function raiseOverlays(): void {
  raiseOverlay('danmulive', 200)
  raiseOverlay('laser', 200)
  raiseOverlay('liveAvatarWin', 50)
}

/** For `setVisibleOnAllWorkspaces`: also above our own full screen. Without the second, the client hides for a moment. */
export const overFullScreen = { visibleOnFullScreen: true, skipTransformProcessType: true }

const overlayKeys = [
  'danmulive',
  'laser',
  'liveAvatarWin',
  'livePreview',
  'lecture-assistant',
  'instruction',
] as const

/** A window in full screen has a workspace of its own on macOS; the overlays follow it there. */
export function bringOverlaysToWorkspace(): void {
  const overlays = overlayKeys.map(key => lumo.windows[key])
  for (const win of overlays) win?.setVisibleOnAllWorkspaces(false, overFullScreen)
  setTimeout(() => {
    for (const win of overlays) if (!win?.isDestroyed()) win?.setVisibleOnAllWorkspaces(true, overFullScreen)
  }, 500)
}
