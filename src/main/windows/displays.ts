import { LessonAllStatus } from '@/shared/constants'
import { screen, type Display } from '@/shell'
import { lumo } from '../lumo'
import { subscribe } from '../subscribe'
import type { MainWindow } from './main-window'
import { isScreening } from './slide-show'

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

  function onRemoved(): void {
    const wasScreening = isScreening()
    endSlideShow(main)
    whenSettled(() => {
      const { bounds, workArea } = screen.getPrimaryDisplay()
      main.setBounds(wasScreening ? bounds : workArea)
      main.center()
      storeDisplays()
    })
  }

  function onChanged(_event: unknown, { bounds }: Display): void {
    if (!main.win || !isScreening()) return
    const own = screen.getDisplayMatching(main.win.getBounds()).bounds
    if (own.x !== bounds.x || own.y !== bounds.y || own.width !== bounds.width) return
    main.setBounds(bounds)
    main.center()
  }

  const stop = subscribe(screen, {
    'display-added': onAdded,
    'display-removed': onRemoved,
    'display-metrics-changed': onChanged,
  })
  return () => {
    stop()
    for (const timer of timers) clearTimeout(timer)
  }
}

/** The removed display may have been the one the class was looking at. */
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
  }
}
