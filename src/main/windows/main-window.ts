import { isMac } from '@/shared/platform'
import type { Notices, PayloadOf } from '@/shared/channels'
import {
  app,
  BrowserWindow,
  powerMonitor,
  powerSaveBlocker,
  screen,
  type Display,
  type Rectangle,
} from '@/shell'
import { isDeepStrictEqual } from 'node:util'
import { notify } from '../channels/answer'
import { isSharedComputer, signOutIfShared } from '../cookies'
import { AddinLink, lumo, type LaunchSource } from '../lumo'
import { loadPage } from '../pages'
import { followEscape } from '../shortcuts'
import { followSleep } from '../sleep'
import { subscribe } from '../subscribe'
import { endOnAir, waitsToClose } from './closing'
import { leaveDirector } from './director-windows'
import { followDisplays } from './displays'
import { isFullScreen, outOfFullScreen, setFullScreen } from './full-screen'
import { followIdleTime } from './idle-time'
import { isGoingAway, keepCovering, putAway, stayShown } from './main-window-place'
import { bringOverlaysToWorkspace, placeOverlays, raiseOverlay } from './overlays'
import { endFrozenPage, followsCrash, forgetCrash, recoverFromCrash } from './page-crash'
import { nativeHandle } from './native-handle'
import { centredIn, isWithin } from './within-area'
import {
  mainDisplay,
  offerDevTools,
  openWindow,
  placeWindow,
  waitsForPlace,
  whenPlaceable,
} from './window-module'

/** The page's route decides the window's size. */
export type RouteMode = 'index' | 'login' | 'classOpening' | 'teacher' | 'student'

interface Size {
  width: number
  height: number
}

const homeSize: Size = { width: 1040, height: 640 }
const minimumSize: Size = { width: 1024, height: 640 }
/** A small or strongly enlarged display has no room for the usual sizes, and would cut off the title bar. */
const within = (room: Size, { width, height }: Size): Size => ({
  width: Math.min(width, room.width),
  height: Math.min(height, room.height),
})
/** How long the client waits in the background after the add-in has gone. */
const addinReturnTime = 180_000
/** Long enough to open another file, or PowerPoint again after a crash. */
const nextFileTime = 30_000

/** The director or an older lesson. They show the main window again when they close. */
const isReplaced = () => Boolean(lumo.windows.director ?? lumo.windows.oldwebview)

const fillsScreen = (mode: RouteMode) => mode === 'teacher' || mode === 'student'

/** What the window takes of its display: all that programs may, or a size, which the user can change. */
type Extent = 'work area' | Size

const extents: Record<RouteMode, Extent> = {
  ...{ index: homeSize, login: homeSize, classOpening: { width: 560, height: 630 } },
  ...{ teacher: 'work area', student: 'work area' },
}

/** The window that lives as long as the client. Without it, its operations do nothing. */
class MainWindow {
  from: LaunchSource
  win: BrowserWindow | undefined
  isFullScreen = false
  mode: RouteMode = 'index'
  /** The display on which the window belongs. The system may have taken it elsewhere. */
  displayId: number | undefined
  /** Hidden on purpose: only the add-in needs the client just now. */
  isIntray = false
  /** Off while the system's updater ends the client: an earlier quit would cancel the restart. */
  quitsWhenClosed = true
  /** A student's answers have not reached the service yet. */
  hasUnsentAnswers = false
  private closeTimer: NodeJS.Timeout | undefined
  private awakeId: number | undefined
  private isOnTop = false
  private extent: Extent = homeSize
  /** Where the user has put the window since then. */
  private usersBounds: Rectangle | undefined
  /** The display from which a slide show has taken the window. */
  private ownDisplayId: number | undefined

  /** The page starts loading once `prepared` has resolved. */
  create({ from, prepared }: { from?: LaunchSource; prepared?: Promise<unknown> } = {}): void {
    const { workArea } = screen.getPrimaryDisplay()
    const minimum = within(workArea, minimumSize)
    const win = openWindow(
      {
        ...within(workArea, homeSize),
        minWidth: minimum.width,
        minHeight: minimum.height,
        show: false,
        frame: false,
        transparent: true,
        backgroundColor: '#00000000',
        hasShadow: false,
        maximizable: false,
        webPreferences: {
          // Its page holds the lesson's socket, also while the window is hidden or covered.
          backgroundThrottling: false,
          // On Windows a video's full screen only fills the window. If it resized the window during a show, Electron
          // would forget the size from before the show.
          disableHtmlFullscreenWindowResize: !isMac(),
        },
      },
      'main',
    )
    this.win = win
    this.from = from
    this.initEvent(win)
    void Promise.resolve(prepared).then(() => loadPage(win, { page: 'teacher' }))
    lumo.store.dispatch('reset')
  }

  private initEvent(win: BrowserWindow): void {
    let isReady = false
    const onReady = () => {
      if (!isReady && !win.isDestroyed()) this.onReadyToShow(win)
      isReady = true
    }
    win.once('ready-to-show', onReady)
    // Electron omits that for a window that is shown before its first paint, as the add-in's requests can do.
    win.webContents.once('did-finish-load', () => setTimeout(onReady, 500))
    win.on('show', () => this.leaveBackground())
    win.on('close', event => {
      if (this.staysInBackground()) putAway(win, () => this.enterBackground(win))
      else if (this.asksFirst()) this.askToClose()
      else if (!waitsToClose(win)) return
      event.preventDefault()
    })
    win.on('focus', () => raiseOverlay('danmulive', 100))
    win.on('minimize', () => this.send('main-minimized', true))
    win.on('restore', () => {
      this.send('main-minimized', false)
      // macOS brings back the level from before minimising.
      if (isMac()) this.setOnTop()
    })

    // On macOS the first also comes when we or the system place the window.
    const keepBounds = () => {
      if (isFullScreen(win) || win.isSimpleFullScreen() || waitsForPlace(win)) return
      const bounds = win.getBounds()
      this.usersBounds = isDeepStrictEqual(bounds, this.usualBounds) ? undefined : bounds
    }
    win.on('moved', keepBounds)
    win.on('resized', () => {
      keepBounds()
      if (this.usersBounds) this.extent = this.usersBounds
    })

    let moved: NodeJS.Timeout | undefined
    win.on('move', () => {
      clearTimeout(moved)
      moved = setTimeout(placeOverlays, 2000)
    })

    const stopDisplays = followDisplays(this)
    const stopPower = this.followPower()
    const stopIdleTime = followIdleTime({
      isInUse: () => lumo.store.state.lesson !== null || isReplaced(),
      onLeft: () => this.endUnseenSession(),
    })
    let stopDevTools = () => {}
    const settled = setTimeout(() => {
      lumo.store.dispatch('setDisplays', screen.getAllDisplays())
      lumo.store.dispatch('setConnectPaint')
      stopDevTools = offerDevTools(win, 'CommandOrControl+Shift+l')
      console.log('screen displays:', screen.getAllDisplays())
    }, 1000)

    win.webContents.on('render-process-gone', (_event, details) => recoverFromCrash(win, details))
    win.on('unresponsive', () => endFrozenPage(win))

    win.once('closed', () => {
      clearTimeout(moved)
      clearTimeout(settled)
      stopDisplays()
      stopPower()
      stopIdleTime()
      stopDevTools()
      this.onClosed(win)
    })
  }

  private onReadyToShow(win: BrowserWindow): void {
    lumo.store.dispatch('setHandle', nativeHandle(win))
    lumo.appShowTime = Date.now()
    const { startupTime, appReadyTime, appShowTime } = lumo
    lumo.store.dispatch('setReportLog', { startupTime, appReadyTime, appShowTime })
    setTimeout(() => (lumo.isReady = true), 10_000)
    if (this.from !== 'addin') win.show()
    else if (!win.isVisible() && !win.isMinimized()) {
      this.isIntray = true
      // It may have gone again already.
      if (lumo.addin === AddinLink.CLOSING) this.waitCloseApp()
    }
  }

  private onClosed(win: BrowserWindow): void {
    if (this.win === win) this.win = undefined
    lumo.store.dispatch('reset')
    lumo.store.dispatch('resetAddin')
    lumo.store.dispatch('student/stuReset')
    if (this.quitsWhenClosed) app.quit()
  }

  private followPower(): () => void {
    const stopSleep = followSleep(sleptLong => {
      // Of a lesson that has ended meanwhile the page learns only now.
      if (sleptLong) setTimeout(() => this.endUnseenSession(), lumo.store.state.lesson ? nextFileTime : 0)
      if (!this.isIntray && !isReplaced()) this.show()
      for (const each of BrowserWindow.getAllWindows()) notify(each, 'system-resumed', { sleptLong })
    })
    const unsubscribe = subscribe(powerMonitor, {
      // macOS waits for every program to end, and gives up if one only hides its window.
      shutdown: () => {
        lumo.willQuitApp = true
        // Another program may have called it off.
        setTimeout(() => (lumo.willQuitApp = false), 60_000)
      },
      'lock-screen': () => console.log('The system is lock screen'),
      'unlock-screen': () => console.log('The system is unlock screen'),
    })
    return () => {
      stopSleep()
      unsubscribe()
    }
  }

  // ── Visibility

  /** The "show" event is not enough: macOS sends it only once the window can be seen, and not while another covers it. */
  private leaveBackground(): void {
    forgetCrash()
    this.isIntray = false
    this.send('main-minimized', false)
    this.send('in-background', false)
    this.keepAwake(fillsScreen(this.mode))
    this.clearWaitCloseApp()
    followEscape()
  }

  /** `refresh` has the home page load its courses again. */
  show(refresh = false): void {
    const { win } = this
    if (!win) return this.create()
    stayShown()
    if (win.isMinimized()) win.restore()
    // On Windows that also shows a hidden window, but without the event for which others wait.
    if (this.isIntray || !win.isVisible()) win.show()
    this.leaveBackground()
    // Also if it has the focus by what we know: PowerPoint's show may just have taken it.
    win.focus()
    // After another window has closed it can have the focus, and still be behind another program's.
    win.moveTop()
    if (refresh) this.send('refresh-index')
  }

  /** For when something else should keep the focus, such as a slide show. */
  showInactive(): void {
    const { win } = this
    if (!win) return
    stayShown()
    if (win.isMinimized()) win.restore()
    win.showInactive()
    this.leaveBackground()
  }

  /** Above other programs, such as a slide show, or no longer. Without an argument as it was last. */
  setOnTop(isOnTop = this.isOnTop): void {
    this.isOnTop = isOnTop
    this.win?.setAlwaysOnTop(isOnTop, 'pop-up-menu')
  }

  hide(): void {
    putAway(this.win, win => win.hide())
  }

  /** A hidden window stays hidden: Windows would put it into the task bar, from where it comes back without "show". */
  minimize(): void {
    if (this.win?.isVisible()) putAway(this.win, win => win.minimize())
  }

  isShown(): boolean {
    return Boolean(this.win?.isVisible() && !isGoingAway())
  }

  center(): void {
    this.win?.center()
  }

  send<N extends keyof Notices>(notice: N, ...payload: PayloadOf<Notices[N]>): void {
    notify(this.win, notice, ...payload)
  }

  // ── Closing, and waiting for the add-in

  close({ alwaysOnTop }: { alwaysOnTop?: boolean } = {}): void {
    this.win?.close()
    if (alwaysOnTop !== undefined) this.setOnTop(alwaysOnTop)
  }

  /** Closing only hides the window while the add-in needs the client. */
  staysInBackground(): boolean {
    return this.win !== undefined && !this.isIntray && lumo.addin !== AddinLink.NONE && !lumo.willQuitApp
  }

  /** The student's page asks before it closes, as it does for its own close button. */
  asksFirst(): boolean {
    return this.hasUnsentAnswers && this.mode === 'student' && !this.isIntray && !lumo.willQuitApp
  }

  private askToClose(): void {
    this.show()
    this.send('check-close')
  }

  private enterBackground(win: BrowserWindow): void {
    this.isIntray = true
    this.keepAwake(false)
    followEscape()
    if (lumo.addin === AddinLink.CLOSING) this.waitCloseApp()
    console.log('Lumora enter the background')
    win.hide()
    this.send('main-minimized', true)
    // A window that looks closed must not keep the camera and the microphone on.
    void endOnAir()
  }

  /** The add-in has closed: a hidden client quits after a delay, unless it reconnects or the window is shown. */
  waitCloseApp(): void {
    this.clearWaitCloseApp()
    if (!this.isIntray) return this.watchMinimized()
    this.endUnseenSession()
    this.closeTimer = setTimeout(() => {
      lumo.addin = AddinLink.NONE
      if (!isReplaced()) this.close()
    }, addinReturnTime)
  }

  /** A sign-in from PowerPoint leaves the window minimised, so its teacher may still be at work. */
  private watchMinimized(): void {
    this.closeTimer = setTimeout(() => {
      if (!this.win?.isMinimized()) return
      // It may end when she has long left.
      if (lumo.store.state.lesson) this.watchMinimized()
      else this.endUnseenSession()
    }, nextFileTime)
  }

  /** The last teacher has left, and whoever comes next would work in her name. */
  private endUnseenSession(): void {
    if (!isReplaced()) void this.endSharedSession()
  }

  clearWaitCloseApp(): void {
    clearTimeout(this.closeTimer)
  }

  /** On a computer that several teachers share, the next one has to sign in. A lesson that runs here goes on. */
  async endSharedSession(): Promise<void> {
    const { user, lesson } = lumo.store.state
    if (!user || lesson || followsCrash()) return
    if (isSharedComputer() && !(await leaveDirector())) return
    const isSignedOut = await signOutIfShared().catch(error => console.error('Signing out failed:', error))
    // Its page still holds the token.
    if (isSignedOut) this.reload()
  }

  /** The add-in's messages wait for the new page. The old one may still report that it is ready. */
  private reload(): void {
    const wait = () => void (lumo.isReady = false)
    wait()
    this.win?.webContents.once('did-navigate', wait).reload()
  }

  async sharedLogout(): Promise<void> {
    await signOutIfShared()
    lumo.store.dispatch('setHasAddin', 0)
  }

  // ── Size and position

  router(mode: RouteMode): void {
    const { win } = this
    if (!win) return
    this.mode = mode
    // The last page can be left while one of its documents fills the screen.
    if (mode !== 'teacher') {
      this.leaveFullScreen(win)
      this.displayId = this.ownDisplayId ?? this.displayId
      this.ownDisplayId = undefined
    }
    win.setResizable(!fillsScreen(mode) || isMac())
    this.keepAwake(fillsScreen(mode))
    if (mode === 'index') {
      // A lesson or a sign-in that the add-in asked for has held it in place, above all programs.
      this.setOnTop(false)
      win.setMinimizable(true)
      if (!win.isMovable()) win.setMovable(true)
    }
    this.take(extents[mode], mode === 'index')
  }

  /** A class can look at one page for a long time while nobody touches the computer. */
  private keepAwake(isWanted: boolean): void {
    if (isWanted) this.awakeId ??= powerSaveBlocker.start('prevent-display-sleep')
    else if (this.awakeId !== undefined) {
      powerSaveBlocker.stop(this.awakeId)
      this.awakeId = undefined
    }
  }

  private take(extent: Extent, animate = false): void {
    this.extent = extent
    this.usersBounds = undefined
    this.place(animate)
  }

  /** Puts the window where its page, a show, the user and the displays want it, as soon as the system lets it. */
  place(animate = false): void {
    const { win } = this
    if (!win) return
    whenPlaceable(win, () => {
      if (!isMac()) setFullScreen(win, this.isFullScreen)
      const bounds = this.wantedBounds(win)
      const { width, height } = within(bounds, minimumSize)
      win.setMinimumSize(width, height)
      keepCovering(win, () => placeWindow(win, bounds, animate))
    })
  }

  private wantedBounds(win: BrowserWindow): Rectangle {
    const { bounds } = this.display
    if (isFullScreen(win)) return bounds
    return this.usersBounds && isWithin(bounds, this.usersBounds) ? this.usersBounds : this.usualBounds
  }

  private get usualBounds(): Rectangle {
    const { workArea } = this.display
    return this.extent === 'work area' ? workArea : centredIn(workArea, this.allowed(this.extent))
  }

  private allowed({ width, height }: Size): Size {
    return within(this.display.workArea, {
      width: Math.max(width, minimumSize.width),
      height: Math.max(height, minimumSize.height),
    })
  }

  /** Where it is wanted. */
  get display(): Display {
    return screen.getAllDisplays().find(({ id }) => id === this.displayId) ?? mainDisplay()
  }

  /** The window has come to rest on this display. If it filled the last one, it fills this one too. */
  settleOn(id: number): void {
    if (id === this.displayId) return
    this.displayId = id
    if (this.extent !== 'work area') return
    this.usersBounds = undefined
    this.place()
  }

  /** The display that held the window is gone. */
  moveToPrimaryDisplay(): void {
    this.displayId = screen.getPrimaryDisplay().id
    this.usersBounds = undefined
    this.place()
  }

  /** That display was only gone for a moment. */
  returnTo(id: number): void {
    this.displayId = id
    const { win } = this
    if (!win || !isMac() || !isFullScreen(win) || mainDisplay().id === id) return this.place()
    // macOS moves no window that is in full screen.
    outOfFullScreen(win, () => {
      this.place()
      if (this.isFullScreen) this.setFullScreen(true)
    })
  }

  /** The show takes the window to its display until the lesson is left. */
  coverShowOn({ id }: Display): void {
    this.ownDisplayId ??= this.display.id
    this.displayId = id
    this.isFullScreen = true
    this.place()
  }

  /** Resizes and centres the window, unless it has that size already. */
  resize(size: Size = homeSize): void {
    const [width, height] = this.win?.getSize() ?? []
    const allowed = this.allowed(size)
    if (width === allowed.width && height === allowed.height) return
    this.take(size)
  }

  setNormal(extent: Extent = 'work area'): void {
    if (this.win) this.leaveFullScreen(this.win)
    this.take(extent, extent !== 'work area')
  }

  toggleMaximize(maximized: boolean): void {
    this.win?.setResizable(!maximized)
    this.setNormal(maximized ? 'work area' : homeSize)
  }

  setFullScreen(flag: boolean): void {
    const { win } = this
    if (!win) return
    if (flag) stayShown()
    this.isFullScreen = flag
    if (!isMac()) return this.place()
    setFullScreen(win, flag)
    bringOverlaysToWorkspace()
  }

  private leaveFullScreen(win: BrowserWindow): void {
    if (this.isFullScreen || isFullScreen(win)) this.setFullScreen(false)
  }

  /** Full screen sometimes leaves the window smaller than its display. */
  checkWinFullscreen(): void {
    const { win } = this
    if (!win) return
    const { width, height } = win.getBounds()
    const { bounds } = this.display
    console.log('checkWinFullscreen tBounds:', bounds)
    if (width === bounds.width || height === bounds.height) return
    setTimeout(() => {
      this.place()
      placeOverlays()
      console.log('checkWinFullscreen resize')
    }, 1000)
  }
}

export type { MainWindow }
export const mainWindow = new MainWindow()
