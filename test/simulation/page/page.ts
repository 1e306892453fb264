/*
 * Plays one page of the client in a jsdom window whose clock, chance, network, storage and devices
 * come from the simulated world. The constructor puts these in place, then starts the preload and
 * the page's program without waiting for them. The program gets the window's properties as a list
 * of globals, so the window must be complete before that list is made. Messages leave through the
 * host and arrive through `receive`. `end` first sets a flag that silences what still runs, then
 * stops media, frames, timers, network and observers.
 */
import { IDBKeyRange } from 'fake-indexeddb'
import { JSDOM, VirtualConsole, type DOMWindow } from 'jsdom'
import type { Page, PageHost } from '../electron'
import type { Chance } from '../world/chance'
import type { Clock } from '../world/clock'
import { fetchOver, type Network } from '../world/network'
import { dateOf, mathOf, nodeGlobals, nodeNames } from '../world/node'
import { loadProgram } from '../programs/programs'
import type { Devices } from '../world/devices'
import { Timers, type Wakefulness } from '../world/timers'
import { loadFrames, type Frame } from './frames'
import { addMedia } from './media'
import { addMissing } from './missing'
import { loadPictures } from './pictures'
import { requestClasses } from './requests'

/**
 * The two storage maps belong to the caller and are written to directly, so what a page stores is
 * still there for the next page given the same map.
 */
export interface PageOptions {
  clock: Clock
  chance: Chance
  network: Network & { end(): void }
  wakefulness: Wakefulness
  storage: Map<string, string>
  /** Of this window only. It outlasts the page if that crashes or is loaded again. */
  sessionStorage: Map<string, string>
  indexedDB: IDBFactory
  devices: Devices
  console: Console
  openFrame(url: string, frame: Frame): PlayedPage
  /** Of a page that isn't in a window of its own. */
  frame?: Frame
}

/** One page of the client, with the real code. */
export class PlayedPage implements Page {
  readonly window: DOMWindow
  readonly windowId: number
  private readonly timers: Timers
  private readonly listeners = new Map<string, Set<(event: object, ...args: unknown[]) => void>>()
  /** jsdom keeps each of them, with its page, until it is disconnected. */
  private readonly observers: MutationObserver[] = []
  private readonly stopMedia: () => void
  /** The service's pages in it. */
  readonly frames: ReturnType<typeof loadFrames>
  hasEnded = false
  endedAt = 0
  /** All that its window has had, also before a crash. */
  readonly addresses: string[] = []

  /**
   * The order matters: the timers come first because most later steps take them, and `run` comes
   * last because it hands the finished window to the code.
   */
  constructor(
    private readonly host: PageHost,
    private readonly options: PageOptions,
  ) {
    const { clock, chance, console, storage, sessionStorage } = options
    const virtualConsole = new VirtualConsole()
    virtualConsole.on('jsdomError', error => console.error(error))
    const { window } = new JSDOM('<!doctype html><div id="app"></div>', { url: host.url, virtualConsole })
    this.window = window
    this.windowId = host.windowId
    const navigation = new window.EventTarget()
    Object.assign(window, { navigation })
    // A change of address is made known through `navigation`, which is put on the window here.
    for (const name of ['pushState', 'replaceState'] as const) {
      const change = window.history[name].bind(window.history)
      window.history[name] = (...args) => {
        // Called before the rest, so that the new hash is noted and listeners already see the new
        // address.
        change(...args)
        this.addresses.push(window.location.hash)
        navigation.dispatchEvent(new window.Event('currententrychange'))
      }
    }
    this.timers = new Timers(clock, error => this.report(error), options.wakefulness)
    const { setTimeout, setInterval, clear } = this.timers
    Object.assign(window, {
      ...{ setTimeout, setInterval, clearTimeout: clear, clearInterval: clear, URL: PageURL },
      // The page puts functions of its own in place of the console's.
      console: Object.create(console),
      ...{ Date: dateOf(clock.now), Math: mathOf(chance), queueMicrotask },
    })
    window.AbortSignal.timeout = this.timers.signals(window.AbortController)
    const own = {
      performance: Object.assign(new window.EventTarget(), {
        ...{ now: () => clock.now() - clock.start, timeOrigin: clock.start, mark() {}, measure() {} },
        ...{ getEntriesByType: () => [], getEntriesByName: () => [] },
      }),
      crypto: {
        // Fills the page's own array and returns that same one, as callers may use either. The
        // bytes come from the world's chance, so they follow its course.
        getRandomValues: <T extends Uint8Array>(array: T) => (array.set(chance.bytes(array.length)), array),
        randomUUID: chance.uuid,
        subtle: globalThis.crypto.subtle,
      },
      localStorage: storageOf(storage),
      indexedDB: options.indexedDB,
      sessionStorage: storageOf(sessionStorage),
    }
    // Defined rather than assigned, since assigning doesn't replace a property that has only a
    // getter, such as `localStorage`.
    for (const [key, value] of Object.entries(own))
      Object.defineProperty(window, key, { value, configurable: true })
    addMissing(window, this.timers)
    this.stopMedia = addMedia(window, this.timers, options.devices)
    Object.assign(window, { IDBKeyRange })
    Object.assign(window, requestClasses(window, options.network, setTimeout as never))
    Object.assign(window, { fetch: fetchOver(options.network, window as never) })
    loadPictures(window, options.network)
    this.frames = loadFrames(window, options.network, options.openFrame)
    // Taken out here because `this` in the constructor below is the observer, not the page.
    const { observers } = this
    class MutationObserver extends window.MutationObserver {
      constructor(callback: MutationCallback) {
        super(callback)
        observers.push(this)
      }
    }
    Object.assign(window, { MutationObserver })
    const { frame } = options
    // jsdom's own fields behind `parent` and `top`.
    if (frame) Object.assign(window, { name: frame.name, _parent: frame.parent, _top: frame.parent })
    // Not awaited, as a constructor can't be: the page exists before its code has run, and
    // `receive` finds no listeners until the preload has added them.
    void this.run()
  }

  private async run(): Promise<void> {
    const { clock, chance, console } = this.options
    const { window, host } = this
    const electron = {
      contextBridge: {
        exposeInMainWorld: (key: string, value: unknown) => Object.assign(window, { [key]: value }),
      },
      webFrame: { clearCache() {} },
      ipcRenderer: {
        // Code of an ended page may still run on after an `await`. What it sends then doesn't
        // reach the host.
        send: (...message: Parameters<PageHost['send']>) => this.hasEnded || host.send(...message),
        // After the end the answer stays open for good: a rejection would set off the error
        // handling of a page that is gone.
        invoke: (...message: Parameters<PageHost['invoke']>) =>
          this.hasEnded ? new Promise(() => {}) : host.invoke(...message),
        on: (channel: string, listener: () => void) => {
          if (!this.listeners.has(channel)) this.listeners.set(channel, new Set())
          this.listeners.get(channel)!.add(listener)
        },
        off: (channel: string, listener: () => void) => this.listeners.get(channel)?.delete(listener),
      },
    }
    const preload = nodeGlobals({ clock, chance, console, modules: { electron }, globals: { window } })
    const process = { argv: host.preferences.additionalArguments ?? [] }
    const { location } = window
    // Must be done before the page's program starts, because what the preload exposes is put on
    // the window and is copied from there into the globals.
    await loadProgram('preload', [...nodeNames, 'window', 'location'])({
      ...preload.globals,
      ...{ process, location },
    })
    // `globalNames` runs before `pageGlobals`, which reads the list that it fills. Errors of the
    // program go to the console like those of timers.
    await loadProgram('page', globalNames(window))(pageGlobals(window)).catch(error => this.report(error))
  }

  /**
   * What breaks because the page was stopped midway is no error of the client, so nothing is
   * reported after the end.
   */
  private report(error: unknown): void {
    if (this.hasEnded) return
    this.options.console.error('Uncaught:', error)
  }

  get url(): string {
    return this.window.location.href
  }

  receive(channel: string, ...args: unknown[]): void {
    // Goes through a copy, so a listener can take itself or others off meanwhile. Each gets an
    // empty object in place of the event, then the arguments.
    for (const listener of [...(this.listeners.get(channel) ?? [])]) listener({}, ...args)
  }

  end(): void {
    // Set before anything is stopped, so that messages and errors caused by the stopping are
    // already ignored.
    this.hasEnded = true
    this.endedAt = this.options.clock.now()
    this.stopMedia()
    // The pages in frames are played pages too, so each goes through this same method.
    this.frames.end()
    this.timers.end()
    this.options.network.end()
    this.listeners.clear()
    for (const observer of this.observers) observer.disconnect()
    // `Promise` is shared, so this also restores it for pages that are still running.
    Object.assign(Promise, promiseFunctions)
  }
}

/** While it works, a page's database puts functions of its own in their place, and all programs share them. */
const { all, race, allSettled, any, resolve, reject } = Promise
/**
 * Read when this module loads, before any page is made here.
 */
const promiseFunctions = { all, race, allSettled, any, resolve, reject }

/** jsdom's own takes ten times as long. */
class PageURL extends URL {
  /**
   * Every object gets the same address and nothing is kept under it, so there is nothing to revoke
   * either.
   */
  static override createObjectURL = () => 'blob:lumora/1'
  static override revokeObjectURL = () => {}
}

/** Node's own globals that a page doesn't have. */
const foreign = [
  'process',
  'global',
  'require',
  'module',
  'exports',
  'Buffer',
  'setImmediate',
  'clearImmediate',
]

/** Those of the language are the same everywhere. */
const isShared = (name: string) =>
  name in globalThis &&
  /^(undefined|NaN|Infinity|eval|[A-Z]\w*Error|Object|Array|Function|Map|Set|WeakMap|WeakSet|Promise|Symbol|String|Number|Boolean|BigInt|RegExp|JSON|Reflect|Proxy|ArrayBuffer|SharedArrayBuffer|DataView|Atomics|\w+Array|Intl|WeakRef|parseInt|parseFloat|isNaN|isFinite|(en|de)codeURI(Component)?|(un)?escape)$/.test(
    name,
  )

/**
 * Filled by the first page and used for all later ones, so each is called with the same names. One
 * that a later window lacks is simply undefined there.
 */
let names: string[] | undefined

/**
 * Walks from the window up its prototypes and stops before `Object.prototype`, whose methods
 * aren't meant as globals. So `setTimeout` is found, while `Array` is left out as shared and
 * `_parent` because of its first character. `$brige` doesn't fit the pattern either and is
 * therefore listed by hand.
 */
function globalNames(window: DOMWindow): string[] {
  if (names) return names
  const found = new Set<string>([...foreign, 'globalThis', 'self', 'importMeta', '$brige'])
  for (
    let holder: object | null = window;
    holder && holder !== Object.prototype;
    holder = Object.getPrototypeOf(holder)
  )
    for (const name of Object.getOwnPropertyNames(holder))
      if (/^[a-zA-Z]\w*$/.test(name) && !isShared(name) && name !== 'event' && name !== 'constructor')
        found.add(name)
  return (names = [...found])
}

/**
 * Needs `globalNames` to have run. Each value is read once, here.
 */
function pageGlobals(window: DOMWindow): Record<string, unknown> {
  const globals: Record<string, unknown> = {}
  for (const name of names!) {
    const value: unknown = window[name]
    // `addEventListener(…)` without the window before it means the window's.
    const isMethod = typeof value === 'function' && /^[a-z]/.test(name)
    // Classes, which begin with a capital, stay unbound: a bound one has no `prototype` and can't
    // be extended.
    globals[name] = isMethod ? value.bind(window) : value
  }
  // Passed as undefined on purpose: a name left out would reach Node's own global of that name.
  for (const name of foreign) globals[name] = undefined
  return { ...globals, globalThis: window, self: window, importMeta: { url: window.location.href, env: {} } }
}

/**
 * A view of the map, not a copy: two storages over one map see each other's changes at once.
 */
function storageOf(entries: Map<string, string>): Storage {
  return {
    get length() {
      return entries.size
    },
    key: index => [...entries.keys()][index] ?? null,
    // An empty string is a stored value and comes back as such. Only a missing key gives null.
    getItem: key => entries.get(String(key)) ?? null,
    // Both become text, as in a browser: after setting 1, a page reads "1".
    setItem: (key, value) => void entries.set(String(key), String(value)),
    removeItem: key => void entries.delete(String(key)),
    clear: () => entries.clear(),
  }
}
