/**
 * An Electron without windows or pixels, for lessons in virtual time: the main process's real code runs on it. It does
 * what Electron does on Windows or on macOS, also where that is surprising; each surprise is told where it is played.
 *
 * `createElectron(options)` returns
 * - `shell`: what `@/shell` exports. Replace that module by it. `BrowserWindow` has some more to look at:
 *   `takesClicks()`, `getsMouseMoves()`, `layer`, on macOS `leavesBlackScreen`
 * - `windowsFromTop()`: the windows that can be seen
 * - the user: `use`, `moveMouse`, `press`, `drag`, `minimize`, `close`, `openFromTaskBar`, `leaveForOtherProgram`,
 *   `cover`, `secondStart`
 * - the system: `addDisplay`, `removeDisplay`, `changeDisplay`, `lock`, `unlock`, `sleep`, `resume`, `shutDown`
 * - `app.start()` once the main process's code has run, and `app.kill()` for a power cut
 *
 * All time goes through `clock`; nothing else is read, and each call makes a computer of its own. `openPage` attaches
 * the pages: it is called for each page that a window loads, and returns what receives the main process's messages.
 * Without it pages are silent. `onEnd` tells that the process is over. Crashes and videos in full screen are on the
 * window: `win.webContents.crash()`, `hang()`, `win.setHtmlFullScreen(true)`.
 */
import type { BrowserWindowConstructorOptions, Point, Rectangle } from 'electron'
import { preventable } from '@/shell/chromium/events'
import { PlayedApp, type AppOptions } from './app'
import type { Clock } from './clock'
import { giveFocus, type Computer, type OpenPage } from './computer'
import { PlayedIpcMain } from './ipc-main'
import { MacWindow } from './mac-window'
import { PlayedScreen, type DisplaySpec } from './screen'
import { PlayedPowerMonitor, PlayedShortcuts, smallModules, type Outside } from './system'
import type { PlayedWindow } from './window'
import { WindowsWindow } from './windows-window'

export type { Ending } from './app'
export type { Clock } from './clock'
export type { OpenPage, Page, PageHost } from './computer'
export type { DisplaySpec } from './screen'
export type { PlayedWindow } from './window'

export interface ElectronOptions extends AppOptions, Outside {
  system: 'win32' | 'darwin'
  clock: Clock
  displays?: DisplaySpec[]
  openPage?: OpenPage
  /** Accelerators that other programs have taken. */
  takenKeys?: string[]
}

/** The usual podium: a laptop at 125 %. */
const laptop: DisplaySpec = { id: 1, bounds: { x: 0, y: 0, width: 1536, height: 864 }, scaleFactor: 1.25 }
/** How long macOS takes to move the windows of a display that has gone. */
const moveTime = 300

/** Other programs' windows can't be captured. */
const screenSource = ({ id }: DisplaySpec) => ({
  ...{ id: `screen:${id}:0`, name: `Screen ${id}`, display_id: String(id) },
  thumbnail: { isEmpty: () => true },
})

export function createElectron(options: ElectronOptions) {
  const { system, clock, openPage = () => undefined } = options
  const isMac = system === 'darwin'
  let displays = options.displays ?? [laptop]
  const app = new PlayedApp(options)
  const ipcMain = new PlayedIpcMain()
  const screen = new PlayedScreen(system, clock, displays)
  const powerMonitor = new PlayedPowerMonitor(clock)
  const globalShortcut = new PlayedShortcuts(new Set(options.takenKeys))
  const windows: PlayedWindow[] = []
  const computer: Computer = {
    ...{ system, clock, openPage, screen, app, ipcMain, windows },
    ...{ stack: [], lastWindowId: 0, focused: undefined, isBehindAdministrator: false, isLocked: false },
  }
  app.belongTo(computer)

  const SystemWindow = isMac ? MacWindow : WindowsWindow
  class BrowserWindow extends SystemWindow {
    static getAllWindows = () => [...windows]
    static getFocusedWindow = () => computer.focused ?? null
    static fromWebContents = (contents: unknown) => windows.find(win => win.webContents === contents) ?? null

    constructor(own?: BrowserWindowConstructorOptions) {
      super(computer, own)
    }
  }

  const pageOrigin = 'lumora-app://client'
  const chosenFiles: { path: string }[] = []
  const modules = {
    ...smallModules(options),
    ...{ app, BrowserWindow, globalShortcut, ipcMain, powerMonitor, screen },
    desktopCapturer: { getSources: async () => displays.map(screenSource) },
    pageOrigin,
    servePages() {},
    answerPages() {},
    programAddress: (file: string) => `${pageOrigin}/${encodeURI(file)}`,
    chosenFileAddress: (file: { path: string }) =>
      `${pageOrigin}/chosen/${chosenFiles.push(file)}/${encodeURIComponent(file.path)}`,
  }

  function arrange(next: DisplaySpec[]): void {
    const before = screen.getAllDisplays()
    const held = windows.map(win => ({ win, display: screen.getDisplayMatching(win.getBounds()) }))
    displays = next
    screen.change(next)
    const left = screen.getAllDisplays()
    const gone = before.filter(({ id }) => !left.some(display => display.id === id))
    const moveWindows = () => {
      for (const { win, display } of held)
        if (gone.includes(display) && !win.isDestroyed()) win.moveAway(screen.getPrimaryDisplay().workArea)
      for (const win of windows) if (win instanceof MacWindow) win.fillDisplay()
    }
    // Windows has moved them before Electron reports the display as gone.
    if (isMac) clock.setTimeout(moveWindows, moveTime)
    else moveWindows()
  }

  const setLocked = (isLocked: boolean) => {
    computer.isLocked = isLocked
    powerMonitor.emit(isLocked ? 'lock-screen' : 'unlock-screen')
    for (const win of windows) if (win instanceof MacWindow) win.followSight()
  }

  return {
    shell: modules as unknown as typeof import('@/shell'),
    app,
    getDisplays: () => displays,
    /** Ids of the power save blocker's blocks that hold. */
    awake: modules.awake,
    cookies: modules.session.defaultSession.cookies,
    windowsFromTop: () =>
      [...computer.stack]
        .reverse()
        .filter(win => win.isVisible())
        .sort((a, b) => b.layer - a.layer),

    // ── The user

    use: () => powerMonitor.use(),
    moveMouse(to: Point): void {
      powerMonitor.use()
      screen.cursor = to
    },
    /** Returns whether the program has taken the key. */
    press(accelerator: string): boolean {
      powerMonitor.use()
      return globalShortcut.press(accelerator)
    },
    drag(win: PlayedWindow, to: Partial<Rectangle>): void {
      if (!win.isMovable()) return
      win.startDrag()
      win.drag(to)
      win.endDrag(Boolean(to.width ?? to.height))
    },
    minimize: (win: PlayedWindow) => win.isMinimizable() && win.minimize(),
    close: (win: PlayedWindow) => win.close(),
    openFromTaskBar: (win: PlayedWindow) => (win.isMinimized() ? win.restore() : win.focus()),
    leaveForOtherProgram({ isAdministrator = false } = {}): void {
      giveFocus(computer, undefined)
      computer.isBehindAdministrator = isAdministrator
    },
    /** Another program's window covers it wholly, or no longer does. */
    cover: (win: PlayedWindow, covered = true) => win instanceof MacWindow && win.cover(covered),
    /** The user, or the presentation program, starts the client once more. */
    secondStart: (argv: string[] = []) => void app.emit('second-instance', {}, argv, '/'),

    // ── The system

    addDisplay: (display: DisplaySpec) => arrange([...displays, display]),
    /** The last one can't go. If it was the primary one, the next takes its place at 0, 0. */
    removeDisplay(id: number): void {
      const left = displays.filter(display => display.id !== id)
      const [first] = left
      if (!first) return
      const hasPrimary = left.some(({ bounds }) => bounds.x === 0 && bounds.y === 0)
      const { x, y } = hasPrimary ? { x: 0, y: 0 } : first.bounds
      const moved = (area: Rectangle) => ({ ...area, x: area.x - x, y: area.y - y })
      arrange(
        left.map(each => ({
          ...each,
          bounds: moved(each.bounds),
          workArea: each.workArea && moved(each.workArea),
        })),
      )
    },
    changeDisplay: (id: number, change: Partial<DisplaySpec>) =>
      arrange(displays.map(each => (each.id === id ? { ...each, ...change } : each))),
    lock: () => setLocked(true),
    unlock: () => setLocked(false),
    sleep: () => void powerMonitor.emit('suspend'),
    resume: () => void powerMonitor.emit('resume'),
    /**
     * On macOS an ordinary quit, which the program can refuse. Windows only tells the windows, and ends the process
     * when they have returned. Returns false if the program has asked it to wait, or the user has called it off.
     */
    shutDown({ isCalledOff = false } = {}): boolean {
      const event = preventable({ reasons: ['shutdown'] })
      if (isMac) {
        powerMonitor.emit('shutdown', event)
        if (!event.defaultPrevented) app.quit()
        return !event.defaultPrevented
      }
      for (const win of [...windows]) win.emit('query-session-end', event)
      if (event.defaultPrevented || isCalledOff) return false
      for (const win of [...windows]) win.emit('session-end', { reasons: ['shutdown'] })
      app.kill()
      return true
    },
  }
}

export type PlayedElectron = ReturnType<typeof createElectron>
