import { LessonAllStatus } from '@/shared/constants'
import { isMac } from '@/shared/platform'
import { screen, type Display } from '@/shell'
import { lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { directorLessonWindow } from './director-windows'
import { bringCamera } from './external-screen'
import { isFullScreen } from './full-screen'
import type { MainWindow } from './main-window'
import { isScreening } from './slide-show'
import { placeOverlays } from './overlays'
import { mainDisplay, placeWindow } from './window-module'
import { movedInto } from './within-area'

/** Updates the main window and the store when displays change. Returns a function that unsubscribes. */
export function followDisplays(main: MainWindow): () => void {
  const timers = new Set<NodeJS.Timeout>()
  /** Displays need a moment until their new arrangement can be relied on. */
  const whenSettled = (action: () => void) => timers.add(setTimeout(action, 1000))
  /** For the page, whose own `screenX` can still be that of the last place. */
  function storeMainDisplay(): void {
    // Of a minimised window the system tells only the last place, and it may be wanted elsewhere since.
    const display = main.win?.isMinimized() ? main.display : mainDisplay()
    if (display.id === lumo.store.state.mainDisplayId) return
    lumo.store.dispatch('setMainDisplayId', display.id)
    bringCamera(display)
  }
  function storeDisplays(): void {
    storeMainDisplay()
    lumo.store.dispatch('setDisplays', screen.getAllDisplays())
  }

  function onAdded(_event: unknown, display: Display): void {
    console.log('display-added:', display)
    whenSettled(storeDisplays)
  }

  main.displayId = mainDisplay().id
  storeMainDisplay()
  let resting: NodeJS.Timeout | undefined
  /** The system may take the window away from a display before it reports that one as gone. */
  function onRested(): void {
    resting = undefined
    if (!main.win?.isMinimized()) main.settleOn(mainDisplay().id)
  }
  function onMoved(): void {
    clearTimeout(resting)
    resting = setTimeout(onRested, 500)
    // At once: a live still shows the display that the window has left, and what it has covered there.
    storeMainDisplay()
  }
  main.win?.on('move', onMoved)
  // It may be back where it was minimised, and so not move. Whoever wants it elsewhere has moved it by then.
  main.win?.on('restore', () => setImmediate(storeMainDisplay))
  const unsubscribe = lumo.store.subscribe(({ type, payload }) => {
    if (type === 'setFullscreen' && payload) onRested()
  })

  function onRemoved(_event: unknown, { id }: Display): void {
    const heldMain = id === main.displayId
    // PowerPoint takes its show to another display and leaves it there.
    if (heldMain && isScreening()) endAddinShow()
    whenSettled(() => {
      const isBack = screen.getAllDisplays().some(display => display.id === id)
      if (heldMain && isBack) {
        main.returnTo(id)
      } else if (heldMain) {
        endOwnShow(main)
        main.moveToPrimaryDisplay()
      }
      placeOverlays()
      directorLessonWindow.comeBack()
      bringSideWindowsBack()
      storeDisplays()
    })
  }

  /** When a laptop's lid is opened, the projector changes its place, and the window's old one is on the laptop. */
  function onChanged(_event: unknown, display: Display, metrics: string[]): void {
    // The work area also changes when the window hides the Dock, as it does over a show on macOS.
    if (!metrics.includes('bounds')) return
    whenSettled(() => {
      placeOverlays()
      storeDisplays()
    })
    if (display.id !== main.displayId) return
    main.place()
    bringCamera(display)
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

/** The floating camera, the companion and others that the teacher may have moved. */
function bringSideWindowsBack(): void {
  const { main, danmulive, laser, ...others } = lumo.windows
  for (const win of Object.values(others)) {
    // The system moves it itself, and it reaches over the work area.
    if (win.isMaximized() || (isMac() && isFullScreen(win))) continue
    const own = win.getBounds()
    const { bounds, workArea } = screen.getDisplayMatching(own)
    placeWindow(win, isFullScreen(win) ? bounds : movedInto(workArea, own))
  }
}

/** The class was looking at the removed display. */
function endAddinShow(): void {
  const { lesson } = lumo.store.state
  lumo.store.dispatch('sendAddinMsg', {
    op: 'endshow',
    lessonid: lesson?.lessonId,
    presentation: lesson?.presentation,
  })
}

function endOwnShow(main: MainWindow): void {
  const { fullscreen, visibleWPS } = lumo.store.state
  if (!fullscreen) return
  if (visibleWPS) return main.send('control-endshow-wps')
  lumo.store.dispatch('setLessonStatus', LessonAllStatus.exit)
  lumo.store.dispatch('setFullscreen', false)
  main.setFullScreen(false)
}
