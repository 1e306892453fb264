import type { Notices, PayloadOf } from '@/shared/channels'
import { platformProfile } from '@/shared/platform'
import { app, BrowserWindow, globalShortcut, type BrowserWindowConstructorOptions } from '@/shell'
import { join } from 'node:path'
import { notify } from '../channels/answer'
import { lumo, type WindowKey } from '../lumo'
import { loadPage, webPreferences, type PageAddress } from '../pages'

/** One kind of window. There is at most one window of it, and the module stays when that closes. */
export interface WindowModule<Options extends object = object> {
  readonly name: string
  readonly win: BrowserWindow | undefined
  /** Opens the window, unless it is open. */
  create(options?: Options): BrowserWindow
  /** Brings the window to the teacher's eyes; opens it when there is none. */
  show(options?: Options): void
  hide(): void
  close(): void
  /** Closes without asking the window's own listeners. */
  destroy(): void
  minimize(): void
  maximize(): void
  center(): void
  send<N extends keyof Notices>(notice: N, ...payload: PayloadOf<Notices[N]>): void
}

export interface WindowKind<Options extends object> {
  name: string
  /** The name under which others find the window. */
  key?: WindowKey
  /** Size, frame and whatever else differs from other windows. */
  window(options: Partial<Options>): BrowserWindowConstructorOptions
  address(options: Partial<Options>): PageAddress
  /** With the focus once its page can be seen, unless it says otherwise. */
  appears?: 'focused' | 'inactive' | 'at once'
  /** Each `create` closes the window before and opens another one. */
  replaced?: boolean
  /** Opens the developer tools while the window is open. */
  devTools?: string
  /** Sets up what else belongs to the window; what it returns undoes it when the window has closed. */
  initEvent?(win: BrowserWindow, options: Partial<Options>): (() => void) | void
}

const logo = () => join(app.getAppPath(), 'static', platformProfile() === 'darwin' ? 'logo.icns' : 'logo.ico')

/** A window with what all windows have in common. Its key is free again when it has closed. */
export function openWindow(options: BrowserWindowConstructorOptions, key?: WindowKey): BrowserWindow {
  const win = new BrowserWindow({ icon: logo(), ...options, webPreferences: webPreferences() })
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

  function create(options: Partial<Options> = {}): BrowserWindow {
    if (win && !kind.replaced) return win
    win?.close()
    const atOnce = kind.appears === 'at once'
    const opened = openWindow({ show: atOnce, ...kind.window(options) }, kind.key)
    win = opened
    const undo = [kind.initEvent?.(opened, options), kind.devTools && offerDevTools(opened, kind.devTools)]
    opened.once('closed', () => {
      if (win === opened) win = undefined
      for (const step of undo) if (step) step()
    })
    if (!atOnce) {
      opened.once('ready-to-show', () =>
        kind.appears === 'inactive' ? opened.showInactive() : opened.show(),
      )
    }
    void loadPage(opened, kind.address(options))
    return opened
  }

  return {
    name: kind.name,
    get win() {
      return win
    },
    create,
    show(options) {
      if (!win) return void create(options)
      if (win.isMinimized()) win.restore()
      if (kind.appears === 'inactive') win.showInactive()
      else win.show()
    },
    hide: () => win?.hide(),
    close: () => win?.close(),
    destroy: () => win?.destroy(),
    minimize: () => win?.minimize(),
    maximize: () => win?.maximize(),
    center: () => win?.center(),
    send: (notice, ...payload) => notify(win, notice, ...payload),
  }
}

/** Another window may hold the key already: then it stays with that one. */
export function offerDevTools(win: BrowserWindow, accelerator: string): () => void {
  const isOurs = globalShortcut.register(accelerator, () => win.webContents.openDevTools())
  return () => {
    if (isOurs) globalShortcut.unregister(accelerator)
  }
}

/**
 * For a window whose page has to hear everything: what is sent before the page says that it is ready, or
 * while there is no window, waits for it.
 */
export function queueUntilReady<Module extends WindowModule<never>>(
  module: Module,
): Module & { ready(): void } {
  const { send } = module
  let waiting: (() => void)[] = []
  let readyWindow: BrowserWindow | undefined

  return Object.assign(module, {
    send(...message: Parameters<typeof send>) {
      if (module.win && module.win === readyWindow) send(...message)
      else waiting.push(() => send(...message))
    },
    /** The page has reported that it listens. */
    ready() {
      readyWindow = module.win
      const messages = waiting
      waiting = []
      for (const deliver of messages) deliver()
    },
  })
}
