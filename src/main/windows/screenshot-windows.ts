import type { Notices, PayloadOf } from '@/shared/channels'
import type { OnDisplay } from '@/shared/channels/screen-tools'
import { isMac } from '@/shared/platform'
import { screen, type Display } from '@/shell'
import { lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { focusSlideShow, isScreening } from './slide-show'
import { mainDisplay, placeWindow, windowModule } from './window-module'
import { windowsPerDisplay } from './windows-per-display'

/** The display that held the main window at the lesson's first shot. Its window gets the focus. */
let mainScreenId: number | undefined
/** A shot is in progress. */
let isShow = false
let hideTimer: NodeJS.Timeout | undefined
let stopFollowing: (() => void) | undefined

const boundsOf = (displayId: number) => screen.getAllDisplays().find(({ id }) => id === displayId)?.bounds

function captureWindow({ id: displayId }: Display) {
  const module = windowModule({
    name: 'screenshotWin',
    level: 'screen-saver',
    closesOnCrash: true,
    appears: 'inactive',
    window: () => ({
      ...boundsOf(displayId),
      useContentSize: true,
      // On macOS only a window that can't go into full screen itself may lie above one that has.
      ...(isMac() ? { fullscreenable: false } : { fullscreen: true }),
      frame: false,
      transparent: true,
      backgroundColor: '#00000000',
      hasShadow: false,
      resizable: false,
      movable: false,
      minimizable: false,
      maximizable: false,
      enableLargerThanScreen: true,
      skipTaskbar: !isMac(),
    }),
    address: () => ({ page: 'screenshot', query: { displayId } }),
    // By Alt+F4, or because its page has crashed: the shot ends on every display.
    initEvent: () => () => {
      if (isShow && !lumo.willQuitApp) screenshotWin.hide()
    },
  })
  return Object.assign(module, { displayId })
}

type CaptureWindow = ReturnType<typeof captureWindow>

const captureWins = windowsPerDisplay(captureWindow)

function windowOf({ displayId }: OnDisplay): CaptureWindow {
  const found = captureWins.all().find(each => each.displayId === Number(displayId))
  if (!found) throw new Error(`No screenshot window on display ${displayId}`)
  return found
}

function reveal(capture: CaptureWindow): void {
  capture.show()
  // Escape must reach some window, even if the display that had the focus was unplugged.
  const focusId = mainScreenId !== undefined && boundsOf(mainScreenId) ? mainScreenId : mainDisplay().id
  if (capture.displayId === focusId) capture.win?.show()
}

/** A new window is revealed when its page is ready, and captures by itself. */
function startShot(capture: CaptureWindow): void {
  if (!capture.win) return void capture.preLoad()
  // The display's resolution or place may have changed since the last shot.
  const bounds = boundsOf(capture.displayId)
  if (bounds) placeWindow(capture.win, bounds)
  reveal(capture)
  capture.send('allow-screenshot')
}

function followDisplays(): () => void {
  const log = (event: string) => (_event: unknown, display: Display) =>
    console.log(`[screenshot] ${event}:`, display.id)
  return subscribe(screen, {
    'display-added': log('display-added'),
    'display-removed'(event, display) {
      log('display-removed')(event, display)
      // With the selection gone, the other displays would stay dark and take no clicks.
      if (isShow) screenshotWin.hide()
    },
    'display-metrics-changed': log('display-metrics-changed'),
  })
}

function restoreLesson(isRestoreLesson: boolean): void {
  setImmediate(() => lumo.main.send('screenshot-close'))
  if (!isRestoreLesson || !isScreening()) return
  lumo.main.show()
  setTimeout(focusSlideShow, 100)
}

/** One transparent window on each display. They are made for the first shot and kept until the lesson ends. */
export const screenshotWin = {
  isShown: () => isShow,

  show(): void {
    clearTimeout(hideTimer)
    mainScreenId ??= mainDisplay().id
    stopFollowing ??= followDisplays()
    isShow = true
    for (const capture of captureWins.connected()) {
      try {
        startShot(capture)
      } catch (error) {
        console.error('[screenshot] exception:%s', error)
      }
    }
    lumo.main.send('screenshot-open')
  },

  /** A page has started. The shot may have ended on another display meanwhile. */
  ready(display: OnDisplay): void {
    const capture = windowOf(display)
    if (!isShow) capture.send('screenshot-reset')
    else if (!capture.isVisible()) reveal(capture)
  },

  setScreenFocus(display: OnDisplay): void {
    if (isShow) windowOf(display).win?.show()
  },

  hide(isRestoreLesson = true): void {
    if (captureWins.all().length === 0) return
    screenshotWin.send('screenshot-reset')
    isShow = false
    clearTimeout(hideTimer)
    // The pages clear themselves first, or the next shot would begin with the old picture.
    hideTimer = setTimeout(() => {
      for (const capture of captureWins.all()) capture.hide()
      restoreLesson(isRestoreLesson)
    }, 30)
  },

  close(): void {
    clearTimeout(hideTimer)
    isShow = false
    captureWins.close()
    stopFollowing?.()
    stopFollowing = mainScreenId = undefined
  },

  send<N extends keyof Notices>(notice: N, ...payload: PayloadOf<Notices[N]>): void {
    for (const capture of captureWins.all()) capture.send(notice, ...payload)
  },
}
