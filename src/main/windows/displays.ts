import { LessonAllStatus } from '@/shared/constants'
import { isMac } from '@/shared/platform'
import { screen, type Display } from '@/shell'
import { lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { directorLessonWindow } from './director-windows'
import { isFullScreen } from './full-screen'
import type { MainWindow } from './main-window'
import { isScreening } from './slide-show'
import { placeOverlays } from './overlays'
import { placeWindow } from './window-module'
import { movedInto } from './within-area'

/** Updates the main window and the store when displays change. Returns a function that unsubscribes. */
export function followDisplays(main: MainWindow): () => void {
  const timers = new Set<NodeJS.Timeout>()
  /** Displays need a moment until their new arrangement can be relied on. */
  const whenSettled = (action: () => void) => timers.add(setTimeout(action, 1000))
  const storeDisplays = () => lumo.store.dispatch('setDisplays', screen.getAllDisplays())

  function onAdded(_event: unknown, display: Display): void {
    console.log('display-added:', display)
    whenSettled(storeDisplays)
  }

  const displayOfMain = () => main.win && screen.getDisplayMatching(main.win.getBounds()).id
  /** The system may take the window away from a display before it reports that one as gone. */
  let restedOn = displayOfMain()
  let resting: NodeJS.Timeout | undefined
  function onRested(): void {
    resting = undefined
    const before = restedOn
    restedOn = displayOfMain()
    if (restedOn !== before) main.send('display-changed')
  }
  const onMoved = () => {
    clearTimeout(resting)
    resting = setTimeout(onRested, 500)
  }
  main.win?.on('move', onMoved)

  function onRemoved(_event: unknown, { id }: Display): void {
    const heldMain = id === restedOn
    if (heldMain) endSlideShow(main)
    whenSettled(() => {
      if (heldMain) main.moveToPrimaryDisplay()
      placeOverlays()
      directorLessonWindow.comeBack()
      bringSideWindowsBack()
      storeDisplays()
    })
  }

  /** The resolution changed during a show of our own, so the size to return to may be too large. */
  let changedInFullScreen = false
  const unsubscribe = lumo.store.subscribe(({ type, payload }) => {
    if (type !== 'setFullscreen') return
    if (payload) onRested()
    if (payload || !changedInFullScreen) return
    changedInFullScreen = false
    whenSettled(() => keepLessonOnDisplay(main))
  })

  function onChanged(_event: unknown, { id, bounds }: Display, metrics: string[]): void {
    if (!main.win) return
    if (metrics.includes('bounds')) whenSettled(placeOverlays)
    if (!isScreening()) {
      if (!metrics.includes('bounds')) return
      changedInFullScreen ||= isFullScreen(main.win)
      return keepLessonOnDisplay(main)
    }
    // When a laptop's lid is opened, the projector changes its place, and the window's old one is on the laptop.
    if (id === (resting ? displayOfMain() : restedOn)) main.setBounds(bounds)
  }

  const stop = subscribe(screen, {
    'display-added': onAdded,
    'display-removed': onRemoved,
    'display-metrics-changed': onChanged,
  })
  return () => {
    stop()
    unsubscribe()
    clearTimeout(resting)
    for (const timer of timers) clearTimeout(timer)
  }
}

/**
 * The actions bar is at the window's bottom edge, which a lower resolution would put out of reach. A window that the
 * teacher can't resize grows again with its display.
 */
function keepLessonOnDisplay(main: MainWindow): void {
  const { win } = main
  if (!win || !lumo.store.state.lesson || win.isMinimized()) return
  const own = win.getBounds()
  const { bounds, workArea } = screen.getDisplayMatching(own)
  if (isFullScreen(win)) {
    // macOS resizes a full-screen window itself.
    if (!isMac()) main.setBounds(bounds)
    return
  }
  const isOutside =
    own.x + own.width > bounds.x + bounds.width || own.y + own.height > bounds.y + bounds.height
  if (isOutside || !win.isResizable()) main.setBounds(workArea)
}

/** The floating camera, the companion and others that the teacher may have moved. */
function bringSideWindowsBack(): void {
  const { main, danmulive, laser, ...others } = lumo.windows
  for (const win of Object.values(others)) {
    // The system moves it itself, and it reaches over the work area.
    if (win.isMaximized()) continue
    const own = win.getBounds()
    const { bounds, workArea } = screen.getDisplayMatching(own)
    placeWindow(win, isFullScreen(win) ? bounds : movedInto(workArea, own))
  }
}

/** The class was looking at the removed display. */
function endSlideShow(main: MainWindow): void {
  const { lesson, fullscreen, visibleWPS } = lumo.store.state
  if (isScreening()) {
    lumo.store.dispatch('sendAddinMsg', {
      op: 'endshow',
      lessonid: lesson?.lessonId,
      presentation: lesson?.presentation,
    })
  } else if (fullscreen && visibleWPS) {
    main.send('control-endshow-wps')
  } else if (fullscreen) {
    lumo.store.dispatch('setLessonStatus', LessonAllStatus.exit)
    lumo.store.dispatch('setFullscreen', false)
    main.setFullScreen(false)
  }
}
