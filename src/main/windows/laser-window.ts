import type { LaserSize } from '@/shared/channels/screen-tools'
import { isMac } from '@/shared/platform'
import { screen, type BrowserWindow, type Display } from '@/shell'
import { lumo } from '../lumo'
import { laserBounds } from './laser-bounds'
import { isWithin } from './within-area'
import { overFullScreen } from './overlays'
import { focusSlideShow, isScreening } from './slide-show'
import { mainDisplay, placeWindow, windowModule } from './window-module'

const areaOf = (display: Display) => (isMac() ? display.workArea : display.bounds)

let size: LaserSize = {}

/** The window has moved since it last covered the display. */
let move = false

const overlay = windowModule<{ show: boolean }>({
  name: 'laserWin',
  key: 'laser',
  level: 'screen-saver',
  raiseAfter: 200,
  followMain: () => laserWin.follow(),
  closesOnCrash: true,
  bounds: areaOf,
  window: () => ({
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    hasShadow: false,
    movable: false,
    // Otherwise Windows takes presses near its edges for itself, which are filled by buttons.
    resizable: false,
    skipTaskbar: true,
    fullscreenable: false,
  }),
  address: () => ({ page: 'teacher', route: '/laser' }),
  initEvent(win, { show = false }) {
    const { store } = lumo
    if (store.state.laster.activeTool !== 'spotlight') {
      store.dispatch('setLaster', { activeTool: 'spotlight', visible: true, enable: show })
    }
    win.on('move', () => (move = true))
    lockZoom(win)
    // A reset turns the tool off, which would leave an invisible window over the whole display.
    const unsubscribe = store.subscribe(({ type }) => type === 'reset' && overlay.hide())
    return () => {
      unsubscribe()
      // Alt+F4 closes it with the tool still on, and the lesson page would keep clicks from the slide show.
      store.dispatch('setLaster', { enable: false })
      focusSlideShow()
    }
  },
})

/** A pinch is meant for the spotlight or the lens, not for the page. */
function lockZoom({ webContents }: BrowserWindow): void {
  webContents.on('did-finish-load', () => {
    webContents.setZoomFactor(1)
    webContents.setVisualZoomLevelLimits(1, 1).catch(error => console.error('Locking the zoom:', error))
  })
  webContents.on('zoom-changed', () => webContents.setZoomFactor(1))
}

const isFolded = () => Boolean(size.isSmall || size.showMenu)

function resize(win: BrowserWindow): void {
  const moved = move && size.showMenu ? win.getBounds() : undefined
  const display = moved ? screen.getDisplayMatching(moved) : mainDisplay()
  placeWindow(win, laserBounds(size, areaOf(display), moved))
  win.setMovable(isFolded())
  win.setAlwaysOnTop(true, 'screen-saver')
  if (!isFolded()) move = false
}

/** There it passes the keys on to the add-in's show. */
function focusMainWindow(): void {
  const { win } = lumo.main
  if (win?.isVisible() && !win.isFocused()) win.focus()
}

/**
 * The window of the laser pointer, the spotlight and the magnifier. It never lets clicks through: while no tool is
 * on, it shrinks to its button.
 */
export const laserWin = {
  preLoad(): void {
    overlay.preLoad({ show: false })
  },

  /** Shows the window over the whole display. */
  show(): void {
    laserWin.toggleWinSize({})
    overlay.show({ show: true })
    if (!isMac()) return
    // Brings the window to the workspace that the teacher looks at.
    overlay.win?.setVisibleOnAllWorkspaces(false, overFullScreen)
    overlay.win?.setVisibleOnAllWorkspaces(true, overFullScreen)
  },

  hide(): void {
    overlay.hide()
    lumo.store.dispatch('setLaster', { enable: false })
  },

  toggleWinSize(wanted: LaserSize, { retry = true } = {}): void {
    size = wanted
    try {
      if (overlay.win) resize(overlay.win)
      if (isMac() && size.isSmall && isScreening()) focusMainWindow()
    } catch (error) {
      console.error('toggleWinSize error:', error)
      if (retry) laserWin.toggleWinSize(size, { retry: false })
    }
  },

  /** The slides may have gone to another display. */
  follow(): void {
    const { win } = overlay
    if (!win) return
    if (isFolded() && isWithin(areaOf(mainDisplay()), win.getBounds())) return
    move = false
    resize(win)
  },

  /** Turns the tool off and leaves the button. */
  fold(): void {
    lumo.store.dispatch('setLaster', { visible: true, enable: false })
    laserWin.toggleWinSize({ isSmall: true })
  },
}
