import type { Notices, PayloadOf } from '@/shared/channels'
import { isMac } from '@/shared/platform'
import {
  app,
  BrowserWindow,
  globalShortcut,
  screen,
  type BrowserWindowConstructorOptions,
  type Display,
  type Rectangle,
} from '@/shell'
import { join } from 'node:path'
import { notify } from '../channels/answer'
import { lumo, type WindowKey } from '../lumo'
import { loadPage, webPreferences, type PageAddress } from '../pages'
import { isAnimated, isFullScreen } from './full-screen'
import { nativeHandle } from './native-handle'
import { addOverlay, overFullScreen } from './overlays'

/** One kind of window. There is at most one window of it, and the module stays when that closes. */
export interface WindowModule<Options extends object = object> {
  readonly name: string
  readonly win: BrowserWindow | undefined
  /** Opens the window, unless it is open. */
  create(options?: Options): BrowserWindow
  /** Opens the window hidden, unless it is open, so that a later `show` is instant. */
  preLoad(options?: Options): BrowserWindow
  /** Shows the window; opens it when there is none. */
  show(options?: Options): void
  hide(): void
  /** Takes the window off the screen until `resume`, unless it is shown, hidden or closed in another way first. */
  suspend(): void
  resume(): void
  toggle(visible: boolean, options?: Options): void
  isVisible(): boolean
  close(): void
  /** Closes without asking the window's own listeners. */
  destroy(): void
  minimize(): void
  maximize(): void
  center(): void
  /** Applies the kind's `bounds` again, on the display that now holds the main window. */
  resetPosition(): void
  /** The bounds of the display that holds the main window. */
  getMainBounds(): Rectangle
  getCurrentScreen(): Display | undefined
  getWinHandle(): number | undefined
  send<N extends keyof Notices>(notice: N, ...payload: PayloadOf<Notices[N]>): void
}

export interface WindowKind<Options extends object> {
  name: string
  /** The name under which others find the window. */
  key?: WindowKey
  /** Size, frame and whatever else differs from other windows, such as `webPreferences.backgroundThrottling`. */
  window(options: Partial<Options>): BrowserWindowConstructorOptions
  /** For a window that follows the main window: its place on that one's display. */
  bounds?(display: Display): Rectangle
  /** Keeps the window on top at this level; set again each time it is shown. "screen-saver" makes it an overlay. */
  level?: Parameters<BrowserWindow['setAlwaysOnTop']>[1]
  /** For an overlay: see `overlays.ts`. */
  raiseAfter?: number
  followMain?(): void
  address(options: Partial<Options>): PageAddress
  /** With the focus once its page can be seen, unless it says otherwise. */
  appears?: 'focused' | 'inactive' | 'at once'
  /** Each `create` closes the window before and opens another one. */
  replaced?: boolean
  /** With a crashed page the window would still take clicks, and `show` would only bring it back. */
  closesOnCrash?: boolean
  /** Opens the developer tools while the window is open. */
  devTools?: string
  /** Sets up what else belongs to the window; what it returns undoes it when the window has closed. */
  initEvent?(win: BrowserWindow, options: Partial<Options>): (() => void) | void
}

const logo = () => join(app.getAppPath(), 'static', isMac() ? 'logo.icns' : 'logo.ico')

/** The first display that is not the primary one. */
export function externalDisplay(): Display | undefined {
  const { id } = screen.getPrimaryDisplay()
  return screen.getAllDisplays().find(display => display.id !== id)
}

/** The display that holds the main window. */
export function mainDisplay(): Display {
  const { main } = lumo.windows
  return main ? screen.getDisplayMatching(main.getBounds()) : screen.getPrimaryDisplay()
}

/** What waits until a window can be placed again. Only the last one counts. */
const placings = new WeakMap<BrowserWindow, () => void>()

export const waitsForPlace = (win: BrowserWindow): boolean => placings.has(win)

/** Windows ignores the place and size of a minimised window for good, and macOS those of one in full screen. */
export function whenPlaceable(win: BrowserWindow, place: () => void): void {
  if (isMac() ? !isFullScreen(win) && !isAnimated(win) : !win.isMinimized()) {
    placings.delete(win)
    return place()
  }
  const isFirst = !placings.has(win)
  placings.set(win, place)
  const retry = () => {
    const last = placings.get(win)
    placings.delete(win)
    if (last && !win.isDestroyed()) whenPlaceable(win, last)
  }
  // Later than whoever else follows these events.
  if (isFirst && isMac()) win.once('leave-full-screen', () => setImmediate(retry))
  else if (isFirst) win.once('restore', retry)
}

export function placeWindow(win: BrowserWindow, bounds: Rectangle, animate = false): void {
  whenPlaceable(win, () => {
    // Windows scales the size that a window has just been given if the window comes to a display with another scale by
    // it (electron#10862). The second time it is there already.
    win.setBounds(bounds, animate)
    win.setBounds(bounds, animate)
  })
}

/** A window with what all windows have in common. Its key is free again when it has closed. */
export function openWindow(options: BrowserWindowConstructorOptions, key?: WindowKey): BrowserWindow {
  // A kind can add preferences, but not weaken the common ones.
  const preferences = { ...options.webPreferences, ...webPreferences() }
  // Otherwise macOS takes the first click while PowerPoint has the focus.
  const common = { icon: logo(), acceptFirstMouse: true }
  const win = new BrowserWindow({ ...common, ...options, webPreferences: preferences })
  const { x, y, width, height } = options
  // Windows limits a new window to the work area, and scales it by the primary display.
  if (x !== undefined && y !== undefined && width && height) placeWindow(win, { x, y, width, height })
  if (key) {
    lumo.windows[key] = win
    win.once('closed', () => {
      if (lumo.windows[key] === win) delete lumo.windows[key]
    })
  }
  return win
}

export function windowModule<Options extends object = object>(
  kind: WindowKind<Options>,
): WindowModule<Options> {
  let win: BrowserWindow | undefined
  let showsWhenReady = false
  let isSuspended = false

  function open(options: Partial<Options> = {}, hidden = false): BrowserWindow {
    const atOnce = kind.appears === 'at once' && !hidden
    const own = { ...kind.bounds?.(mainDisplay()), ...kind.window(options) }
    const opened = openWindow({ ...own, show: atOnce && own.show !== false }, kind.key)
    win = opened
    if (kind.level) opened.setAlwaysOnTop(true, kind.level)
    if (kind.level === 'screen-saver') {
      addOverlay({ win: opened, raiseAfter: kind.raiseAfter, followMain: kind.followMain })
      // Otherwise macOS leaves it behind when the teacher or a slide show changes to another workspace.
      if (isMac()) opened.setVisibleOnAllWorkspaces(true, overFullScreen)
    }
    const undo = [kind.initEvent?.(opened, options), kind.devTools && offerDevTools(opened, kind.devTools)]
    opened.once('closed', () => {
      if (win === opened) win = undefined
      isSuspended = false
      for (const step of undo) if (step) step()
    })
    showsWhenReady = !atOnce && !hidden
    opened.once('ready-to-show', () => win === opened && showsWhenReady && show())
    if (kind.closesOnCrash) {
      opened.webContents.on('render-process-gone', () =>
        setImmediate(() => opened.isDestroyed() || opened.destroy()),
      )
    }
    void loadPage(opened, kind.address(options))
    return opened
  }

  function create(options?: Options): BrowserWindow {
    if (win && !kind.replaced) return win
    win?.close()
    return open(options)
  }

  function show(options?: Options): void {
    if (!win) return void create(options)
    showsWhenReady = false
    if (win.isMinimized()) win.restore()
    if (kind.level) win.setAlwaysOnTop(true, kind.level)
    if (kind.appears === 'inactive') win.showInactive()
    else win.show()
  }

  function hide(): void {
    showsWhenReady = isSuspended = false
    win?.hide()
  }

  return {
    name: kind.name,
    get win() {
      return win
    },
    create,
    preLoad: options => win ?? open(options, true),
    show,
    hide,
    suspend() {
      if (!win || !(win.isVisible() || showsWhenReady)) return
      hide()
      isSuspended = true
    },
    resume() {
      if (isSuspended) win?.showInactive()
      isSuspended = false
    },
    toggle: (visible, options) => (visible ? show(options) : hide()),
    isVisible: () => win?.isVisible() ?? false,
    close: () => win?.close(),
    destroy: () => win?.destroy(),
    minimize: () => win?.minimize(),
    maximize: () => win?.maximize(),
    center: () => win?.center(),
    resetPosition() {
      if (kind.bounds && win) placeWindow(win, kind.bounds(mainDisplay()))
    },
    getMainBounds: () => mainDisplay().bounds,
    getCurrentScreen: () => win && screen.getDisplayMatching(win.getBounds()),
    getWinHandle: () => win && nativeHandle(win),
    send: (notice, ...payload) => notify(win, notice, ...payload),
  }
}

/** Another window may hold the key already: then it stays with that one. */
export function offerDevTools(win: BrowserWindow, accelerator: string): () => void {
  let isOurs = globalShortcut.register(accelerator, () => win.webContents.openDevTools())
  return () => {
    if (isOurs) globalShortcut.unregister(accelerator)
    isOurs = false
  }
}

/**
 * For a window whose page has to hear everything: what goes by `sendWhenReady` before the page says that it is ready,
 * or while there is no window, waits for it.
 */
export function queueUntilReady<Module extends WindowModule<never>>(module: Module) {
  let waiting: (() => void)[] = []
  let readyWindow: BrowserWindow | undefined

  return Object.assign(Object.create(module) as Module, {
    sendWhenReady(...message: Parameters<WindowModule['send']>) {
      if (module.win && module.win === readyWindow) module.send(...message)
      else waiting.push(() => module.send(...message))
    },
    /** The page has reported that it listens. */
    ready() {
      const win = (readyWindow = module.win)
      // Its page is loaded again.
      win?.webContents.once('render-process-gone', () => {
        if (readyWindow === win) readyWindow = undefined
      })
      const messages = waiting
      waiting = []
      for (const deliver of messages) deliver()
    },
    /** Drops what still waits. */
    discard() {
      waiting = []
    },
  })
}
