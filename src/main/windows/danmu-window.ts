/*
 * Defines a transparent, click-through strip over the upper part of a display, which shows a route
 * of the teacher page. The window is described first and then extended in place, so overlay and
 * danmulive are the same object.
 */
import { isMac } from '@/shared/platform'
import { powerMonitor } from '@/shell'
import { lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { windowModule, type WindowModule } from './window-module'

const overlay: WindowModule<{ showOpen: boolean }> = windowModule({
  name: 'danmulive',
  key: 'danmulive',
  closesOnCrash: true,
  // Rounded down to whole pixels: a display 768 high gives 307, not 307.2.
  bounds: ({ bounds }) => ({ ...bounds, height: Math.floor((bounds.height / 5) * 2) }),
  window: () => ({
    frame: false,
    transparent: true,
    hasShadow: false,
    focusable: false,
    maximizable: false,
    fullscreenable: false,
    webPreferences: { backgroundThrottling: false },
  }),
  level: 'screen-saver',
  raiseAfter: 200,
  // The arrow function delays the lookup, since danmulive is assigned only after this object has
  // been built.
  followMain: () => danmulive.resetPostion(),
  appears: 'at once',
  address: ({ showOpen }) => ({
    page: 'teacher',
    route: '/danmulive',
    query: { show: showOpen ? 1 : 0, known: lumo.store.state.danmus.length },
  }),
  initEvent(win) {
    win.setIgnoreMouseEvents(true)
    // Only macOS hides the strip for sleep and lock; showInactive brings it back without taking
    // the focus.
    if (!isMac()) return
    const hide = () => win.hide()
    const show = () => win.showInactive()
    return subscribe(powerMonitor, {
      suspend: hide,
      'lock-screen': hide,
      resume: show,
      'unlock-screen': show,
    })
  },
})

/** Covers the top two fifths of the main window's display and takes no clicks. */
export const danmulive = Object.assign(overlay, {
  resetPostion: (): void => overlay.resetPosition(),
})
