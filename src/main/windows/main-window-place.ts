/**
 * Where the main window is: shown, hidden, minimised, or over PowerPoint's show on macOS. What was asked for last counts,
 * and macOS carries it out once the window is out of full screen. Elsewhere nothing has to wait.
 */
import type { BrowserWindow } from '@/shell'
import { lumo } from '../lumo'
import { isFullScreen, outOfFullScreen, setFullScreen } from './full-screen'

/** Where the window was last asked to go: away, until it is there, or over a show, until that ends. */
let wanted: { place: 'away' | 'over the show' } | undefined

function go(win: BrowserWindow, place: 'away' | 'over the show', arrive: () => void): void {
  const own = (wanted = { place })
  outOfFullScreen(win, () => {
    if (wanted === own) arrive()
  })
}

/** `action` hides or minimises the window. */
export function putAway(win: BrowserWindow | undefined, action: (win: BrowserWindow) => void): void {
  if (!win) return
  go(win, 'away', () => {
    wanted = undefined
    action(win)
  })
}

/** The window still leaves full screen to be put away. */
export const isGoingAway = (): boolean => wanted?.place === 'away'

/** The window is shown, so it is no longer put away. */
export function stayShown(): void {
  if (isGoingAway()) wanted = undefined
}

/** In a full-screen space of its own the window would have black behind it instead of the slides. */
export function coverMacSlideShow(): void {
  const { main } = lumo
  const { win } = main
  if (!win) return
  if (isFullScreen(win)) main.setFullScreen(false)
  go(win, 'over the show', () => {
    main.show()
    win.setSimpleFullScreen(true)
    win.webContents.focus()
  })
}

/** Places a window that may cover such a show. macOS would take the new place for the one to return to. */
export function keepCovering(win: BrowserWindow, place: () => void): void {
  if (!win.isSimpleFullScreen()) return place()
  win.setSimpleFullScreen(false)
  place()
  win.setSimpleFullScreen(true)
  // It has taken back the level too.
  lumo.main.setOnTop()
}

/** Without a presentation behind it, the window stays: the teacher would face an empty desktop. */
export function endMacSlideShow({ minimize = true }: { minimize?: boolean } = {}): void {
  const { win } = lumo.main
  if (!win) return
  const minimizes = minimize && Boolean(lumo.macAddin?.isLinked())
  const hasCovered = win.isSimpleFullScreen()
  const goesAway = isGoingAway()
  if (!goesAway) wanted = undefined
  setFullScreen(win, false)
  win.setSimpleFullScreen(false)
  lumo.main.setOnTop(false)
  if (!hasCovered) return minimizes && !goesAway ? lumo.main.minimize() : undefined

  // macOS forgets a minimised window's place unless it has just been in simple full screen.
  const own = (wanted = { place: 'away' })
  setTimeout(() => {
    // It may have been shown again, or the next show may have started.
    if (win.isDestroyed() || wanted !== own) return
    win.setSimpleFullScreen(true)
    setImmediate(() => {
      if (win.isDestroyed() || wanted?.place === 'over the show') return
      win.setSimpleFullScreen(false)
      if (wanted !== own) return
      wanted = undefined
      if (minimizes) win.minimize()
      lumo.main.setOnTop(false)
    })
  }, 20)
}
