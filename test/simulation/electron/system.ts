/** Electron's smaller modules: what the main process asks of the system beside windows. */
import { ShellClientRequest } from '@/shell/chromium/client-request'
import { Emitter } from '@/shell/chromium/events'
import type { ClientRequestConstructorOptions, Cookie, CookiesGetFilter } from 'electron'
import type { Clock } from './clock'

/** What lies outside the program. Whatever is missing refuses or stays silent. */
export interface Outside {
  fetch?: typeof fetch
  /** The files that the user picks; none if the dialog is closed. */
  chooseFiles?: () => string[]
  openExternal?: (address: string) => void
  openPath?: (path: string) => void
}

export class PlayedPowerMonitor extends Emitter {
  private usedAt: number

  constructor(private readonly clock: Clock) {
    super()
    this.usedAt = clock.now()
  }

  /** The user touches the mouse or the keyboard. */
  use(): void {
    this.usedAt = this.clock.now()
  }

  getSystemIdleTime(): number {
    // Whole seconds, rounded down: 59,999 ms without input still count as 59.
    return Math.floor((this.clock.now() - this.usedAt) / 1000)
  }
}

export class PlayedShortcuts {
  private readonly actions = new Map<string, () => void>()

  /** A program may take a key only once; others may have taken it already. */
  constructor(private readonly takenByOthers = new Set<string>()) {}

  register(accelerator: string, action: () => void): boolean {
    // A refused key keeps the action it had. Keys taken by others are refused too, yet
    // `isRegistered` stays false for them.
    if (this.actions.has(accelerator) || this.takenByOthers.has(accelerator)) return false
    this.actions.set(accelerator, action)
    return true
  }

  isRegistered(accelerator: string): boolean {
    return this.actions.has(accelerator)
  }

  unregister(accelerator: string): void {
    this.actions.delete(accelerator)
  }

  unregisterAll(): void {
    this.actions.clear()
  }

  /** The user presses it. Returns whether it was the program's. */
  press(accelerator: string): boolean {
    // The action is looked up before it runs, so one that unregisters its own key still counts as
    // the program's.
    const action = this.actions.get(accelerator)
    action?.()
    return action !== undefined
  }
}

export class PlayedCookies extends Emitter {
  private cookies: Cookie[] = []

  async get({ name, domain }: CookiesGetFilter): Promise<Cookie[]> {
    // A filter that is left out matches every cookie. The domain is compared as written, including
    // a leading dot.
    return this.cookies.filter(
      cookie => (!name || cookie.name === name) && (!domain || cookie.domain === domain),
    )
  }

  async set({ url, ...cookie }: Omit<Cookie, 'sameSite'> & { url: string }): Promise<void> {
    // The host of the URL and the path `/` are only defaults: a domain or path in the given cookie
    // comes later in the spread and wins.
    const full = { domain: new URL(url).hostname, path: '/', ...cookie } as Cookie
    // Name, domain and path together identify a cookie. Setting the same three again replaces the
    // old one and puts the new one last.
    this.cookies = [...this.cookies.filter(each => !isSameCookie(each, full)), full]
  }

  async remove(url: string, name: string): Promise<void> {
    const { hostname } = new URL(url)
    // Removal also reaches cookies of parent domains. For host `a.b.test`, a cookie of `.b.test`
    // or `b.test` goes, since `.a.b.test` ends with `.b.test`. The added dot keeps whole labels
    // together, so `bb.test` doesn't lose cookies of `b.test`. The path plays no part.
    this.cookies = this.cookies.filter(
      cookie =>
        cookie.name !== name || !`.${hostname}`.endsWith(`.${(cookie.domain ?? '').replace(/^\./, '')}`),
    )
  }

  /**
   * Cookies live in memory only, so there is nothing to write.
   */
  async flushStore(): Promise<void> {}
}

const isSameCookie = (a: Cookie, b: Cookie) => a.name === b.name && a.domain === b.domain && a.path === b.path

const nothing = () => {}

/**
 * Each call builds its own cookies, power save blocks and id counter, so two simulated systems
 * share none of them.
 */
export function smallModules(outside: Outside) {
  const cookies = new PlayedCookies()
  // The request and permission hooks accept a handler and drop it, so handlers registered here are
  // not called.
  const defaultSession = {
    cookies,
    webRequest: { onBeforeSendHeaders: nothing, onHeadersReceived: nothing, onBeforeRequest: nothing },
    setPermissionCheckHandler: nothing,
    setPermissionRequestHandler: nothing,
    setDisplayMediaRequestHandler: nothing,
  }
  // `outside.fetch` is looked up at each request, so the network can come or go while the program
  // runs. Both `net.fetch` and `net.request` go through here and fail alike without it.
  const ask = (...request: Parameters<typeof fetch>) =>
    outside.fetch?.(...request) ?? Promise.reject(new Error('net::ERR_INTERNET_DISCONNECTED'))
  /** Blocks of the power save blocker that hold. */
  const awake = new Set<number>()
  let lastBlock = 0
  return {
    awake,
    autoUpdater: new Emitter(),
    clipboard: { writeText: nothing },
    crashReporter: { start: nothing },
    dialog: {
      async showOpenDialog() {
        // No chooser and a chooser that returns no files both end as a cancelled dialog.
        const filePaths = outside.chooseFiles?.() ?? []
        return { canceled: filePaths.length === 0, filePaths }
      },
    },
    Menu: { setApplicationMenu: nothing, buildFromTemplate: () => null },
    net: {
      fetch: ask,
      request: (options: ClientRequestConstructorOptions) => new ShellClientRequest(ask, options),
    },
    powerSaveBlocker: {
      start() {
        // Ids start at 1 and are not used again after `stop`, so an old id can't release a newer
        // block.
        awake.add(++lastBlock)
        return lastBlock
      },
      // Returns whether the block still held; stopping it twice gives false the second time.
      stop: (id: number) => awake.delete(id),
    },
    safeStorage: {
      // The buffer holds the text itself as UTF-8, which `decryptString` reads back.
      encryptString: (text: string) => Buffer.from(text),
      decryptString: (encrypted: Buffer) => encrypted.toString(),
    },
    session: { defaultSession },
    shell: {
      // Being async, it turns an exception from the outside handler into a rejected promise.
      openExternal: async (address: string) => outside.openExternal?.(address),
      async openPath(path: string) {
        outside.openPath?.(path)
        return ''
      },
    },
    systemPreferences: {
      getMediaAccessStatus: () => 'granted',
      askForMediaAccess: async () => true,
    },
  }
}
