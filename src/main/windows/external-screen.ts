import { isMac } from '@/shared/platform'
import { screen, type Display } from '@/shell'
import { lumo } from '../lumo'
import { placeOverlays } from './overlays'
import { externalDisplay, placeWindow } from './window-module'

interface Origin {
  left: number
  top: number
}

/** The add-in on Windows counts physical pixels. */
function inScaledUnits({ left, top }: Origin): Origin {
  if (isMac()) return { left, top }
  const { x, y } = screen.screenToDipPoint({ x: left, y: top })
  return { left: Math.round(x), top: Math.round(y) }
}

/** The display on which the add-in shows its slides. Undefined without a second one. */
function displayOfShow(origin: Origin): Display | undefined {
  const { left, top } = inScaledUnits(origin)
  const external = externalDisplay()
  const isThere = ({ bounds }: Display) => bounds.x === left && bounds.y === top
  return external && (screen.getAllDisplays().find(isThere) ?? external)
}

export function moveToExternalScreen(origin: Origin): void {
  const display = displayOfShow(origin)
  if (!display) return
  lumo.main.coverShowOn(display)
  placeOverlays()
  bringCamera(display)
}

/** A live shows the floating camera with the display that it lies on. */
export function bringCamera({ bounds }: Display): void {
  const avatar = lumo.windows.liveAvatarWin
  if (!avatar) return
  const { width, height } = avatar.getBounds()
  placeWindow(avatar, { x: bounds.x + bounds.width - width, y: bounds.y + 10, width, height })
}
