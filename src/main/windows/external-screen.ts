import { isMac } from '@/shared/platform'
import type { Display as SavedDisplay } from '@/shared/records/system'
import { screen, type Rectangle } from '@/shell'
import { lumo } from '../lumo'
import { placeOverlays } from './overlays'
import { placeWindow } from './window-module'

interface Origin {
  left: number
  top: number
}
type Known = Pick<SavedDisplay, 'id' | 'bounds' | 'scaleFactor'>

/**
 * Where the main window goes when the add-in shows its slides at `origin`; undefined without a second display.
 * A display that has changed its scale since the client started reports its size in the new scale, while the
 * window is still measured in the old one.
 */
export function externalBounds(
  displays: readonly Known[],
  saved: readonly Known[],
  { left, top }: Origin,
): { bounds: Rectangle; rescaled: boolean } | undefined {
  const external = displays.filter(({ bounds }) => bounds.x !== 0 || bounds.y !== 0)
  if (external.length === 0) return undefined
  const target = displays.find(({ bounds }) => bounds.x === left && bounds.y === top) ?? external[0]!

  const { x, y, width, height } = target.bounds
  const before = saved.length > 1 ? saved.find(({ id }) => id === target.id) : undefined
  const sameSize = before?.bounds.width === width || before?.bounds.height === height
  if (!before || !sameSize || before.scaleFactor === target.scaleFactor) {
    return { bounds: { x, y, width, height }, rescaled: false }
  }
  const scaled = (length: number) => Math.trunc(length * before.scaleFactor)
  return { bounds: { x, y, width: scaled(width), height: scaled(height) }, rescaled: true }
}

/** The add-in on Windows counts physical pixels. */
function inScaledUnits(origin: Origin): Origin {
  if (isMac()) return origin
  const { x, y } = screen.screenToDipPoint({ x: origin.left, y: origin.top })
  return { left: Math.round(x), top: Math.round(y) }
}

export function moveToExternalScreen(origin: Origin): void {
  const { main, store, windows } = lumo
  const found = externalBounds(screen.getAllDisplays(), store.state.displays, inScaledUnits(origin))
  if (!found) return
  const { bounds, rescaled } = found
  // The show enters it anew there. Otherwise the window would return to its last display when it leaves it.
  main.setFullScreen(false)
  if (rescaled) {
    // Re-entering full screen makes the window pick up the new scale factor.
    setTimeout(() => {
      main.setFullScreen(false)
      setTimeout(() => main.setFullScreen(true), 100)
    }, 1000)
  }
  main.leaveOwnDisplay()
  main.setBounds(bounds)
  placeOverlays()
  const avatar = windows.liveAvatarWin
  if (!avatar) return
  const { width, height } = avatar.getBounds()
  placeWindow(avatar, { x: bounds.x + bounds.width - width, y: bounds.y + 10, width, height })
}
