import { filmSources, type FilmedArea } from './film-page'
import { createMessageCodec, type MessageCodec } from './message-codec'

// This file is built with the main process, whose types know no pages: what it uses of them stands here.
interface PageEvent {
  readonly button: number
  readonly buttons: number
  readonly screenX: number
  readonly screenY: number
  readonly key: string
  readonly ctrlKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly metaKey: boolean
  readonly hashChange: boolean
  readonly target: { isContentEditable?: boolean }
  composedPath(): unknown[]
  preventDefault(): void
  stopPropagation(): void
}
type Listen = (name: string, listener: (event: PageEvent) => void, options?: { capture: true }) => void
declare const window: { addEventListener: Listen }
declare const navigation: { addEventListener: Listen }
declare const self: unknown
declare const top: unknown
declare const location: { readonly host: string; readonly href: string }
declare const Element: new () => object
declare const getComputedStyle: (element: object) => { getPropertyValue(name: string): string }
declare const reportError: (error: unknown) => void
declare const WebSocket: {
  CONNECTING: number
  new (address: string): {
    binaryType: string
    readyState: number
    onopen: () => void
    onmessage: (event: { data: string | ArrayBuffer }) => void
    send(data: string | Uint8Array): void
  }
}

/** What a page and the main process say to each other over the message socket. */
export type PageMessage =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'invoke'; channel: string; args: unknown[]; id: number }
  | { kind: 'drag'; phase: 'start' | 'move' | 'end'; x: number; y: number }
  | { kind: 'title-bar-double-click' }
  | { kind: 'key'; accelerator: string }
export type MainMessage =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }

export interface PageSettings {
  /** Where pages of the program come from; nothing else gets a preload. */
  origin: string
  /** Path of this page's message socket. It holds a secret that only this script sees. */
  socket: string
  argv: string[]
  filmChannel: string
}

export const filmChannel = '-shell/film'

type Preload = (require: unknown, module: unknown, exports: unknown, process: unknown) => void

/**
 * Runs in the page before everything else and gives the preload the part of Electron that it may use. The
 * preload and the page share one world here; what is not handed over stays inside this function.
 */
function preparePage(
  codec: MessageCodec,
  settings: PageSettings,
  film: typeof filmSources,
  preload: Preload,
): void {
  type Listener = (event: unknown, ...args: unknown[]) => void
  const listeners = new Map<string, Listener[]>()
  const asked = new Map<number, { done(value: unknown): void; failed(error: Error): void; channel: string }>()
  const early: (string | Uint8Array<ArrayBuffer>)[] = []
  let lastId = 0

  const address = `ws://${location.host}${settings.socket}?page=${encodeURIComponent(location.href)}`
  const socket = new WebSocket(address)
  socket.binaryType = 'arraybuffer'
  socket.onopen = () => {
    for (const message of early.splice(0)) socket.send(message)
  }
  socket.onmessage = ({ data }) => {
    const messages = codec.decode(data) as MainMessage | MainMessage[]
    for (const message of Array.isArray(messages) ? messages : [messages]) {
      // A listener that throws must not keep the messages behind it from arriving.
      try {
        receive(message)
      } catch (error) {
        reportError(error)
      }
    }
  }

  function receive(message: MainMessage): void {
    if (message.kind === 'send') {
      for (const listener of [...(listeners.get(message.channel) ?? [])]) {
        listener({ sender: ipcRenderer, ports: [] }, ...message.args)
      }
      return
    }
    const question = asked.get(message.id)
    asked.delete(message.id)
    if (message.kind === 'answer') question?.done(message.value)
    else question?.failed(new Error(`Error invoking remote method '${question.channel}': ${message.message}`))
  }

  function post(message: PageMessage): void {
    // structuredClone refuses what Electron refuses: functions, elements and reactive objects.
    const args = 'args' in message ? { args: structuredClone(message.args) } : {}
    const encoded = codec.encode({ ...message, ...args })
    if (socket.readyState === WebSocket.CONNECTING) early.push(encoded)
    else socket.send(encoded)
  }

  const ipcRenderer = {
    send: (channel: string, ...args: unknown[]) => post({ kind: 'send', channel, args }),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise((done, failed) => {
        const id = ++lastId
        post({ kind: 'invoke', channel, args, id })
        asked.set(id, { done, failed, channel })
      }),
    on(channel: string, listener: Listener) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
      return ipcRenderer
    },
    once(channel: string, listener: Listener) {
      const first: Listener = (...args) => {
        ipcRenderer.off(channel, first)
        listener(...args)
      }
      return ipcRenderer.on(channel, first)
    },
    off(channel: string, listener: Listener) {
      listeners.set(channel, listeners.get(channel)?.filter(other => other !== listener) ?? [])
      return ipcRenderer
    },
    removeListener: (channel: string, listener: Listener) => ipcRenderer.off(channel, listener),
    removeAllListeners(channel: string) {
      listeners.delete(channel)
      return ipcRenderer
    },
  }

  const contextBridge = {
    exposeInMainWorld(name: string, api: unknown) {
      if (name in window)
        throw new Error(`Cannot bind an API on top of an existing property on the window object`)
      Object.defineProperty(window, name, { value: Object.freeze(api), enumerable: true })
    },
  }

  const modules: Record<string, unknown> = { electron: { contextBridge, ipcRenderer } }
  const require = (name: string) => {
    if (name in modules) return modules[name]
    throw new Error(`module not found: ${name}`)
  }
  const process = { argv: settings.argv, env: {}, platform: 'linux', type: 'renderer', versions: {} }
  const module = { exports: {} }

  moveWindowByItsTitleBar(post)
  film(source => ipcRenderer.invoke(settings.filmChannel, source) as Promise<FilmedArea>)
  window.addEventListener(
    'keydown',
    ({ key, ctrlKey, altKey, shiftKey, metaKey }) => {
      const held = { Ctrl: ctrlKey, Alt: altKey, Shift: shiftKey, Meta: metaKey }
      const modifiers = Object.keys(held).filter(name => held[name as keyof typeof held])
      if (ctrlKey || altKey || /^(F\d+|Escape)$/.test(key)) {
        post({ kind: 'key', accelerator: [...modifiers, key.replace('Arrow', '')].join('+') })
      }
    },
    { capture: true },
  )
  preload(require, module, module.exports, process)

  /** Elements with `-webkit-app-region: drag` move the window, as in Electron. */
  function moveWindowByItsTitleBar(tell: (message: PageMessage) => void): void {
    const isTitleBar = (event: PageEvent): boolean => {
      for (const element of event.composedPath()) {
        if (!(element instanceof Element)) break
        const region = getComputedStyle(element).getPropertyValue('-webkit-app-region')
        if (region === 'drag' || region === 'no-drag') return region === 'drag'
      }
      return false
    }
    let dragging = false
    const on = (name: string, listener: (event: PageEvent) => void) =>
      window.addEventListener(name, listener, { capture: true })

    on('mousedown', event => {
      if (event.button !== 0 || !isTitleBar(event)) return
      event.preventDefault()
      event.stopPropagation()
      dragging = true
      tell({ kind: 'drag', phase: 'start', x: event.screenX, y: event.screenY })
    })
    on('mousemove', event => {
      if (!dragging) return
      const released = (event.buttons & 1) === 0
      if (released) dragging = false
      tell({ kind: 'drag', phase: released ? 'end' : 'move', x: event.screenX, y: event.screenY })
    })
    on('click', event => {
      // Electron keeps the whole of it from the page.
      if (isTitleBar(event)) event.stopPropagation()
    })
    on('mouseup', event => {
      if (!dragging || event.button !== 0) return
      dragging = false
      tell({ kind: 'drag', phase: 'end', x: event.screenX, y: event.screenY })
    })
    on('dblclick', event => {
      if (isTitleBar(event)) tell({ kind: 'title-bar-double-click' })
    })
  }
}

/**
 * Runs in every page and frame, outside ones included: what a browser's window does by itself and a client's
 * window does not.
 */
function keepManners(): void {
  window.addEventListener('contextmenu', event => event.preventDefault())
  window.addEventListener('keydown', event => {
    const { key, ctrlKey, altKey } = event
    const inText = event.target.isContentEditable && /^[biku]$/i.test(key)
    const ofBrowser = ctrlKey
      ? /^([bdefghijklmnoprstuw\d+=-]|tab|f\d|page.*)$/i
      : altKey
        ? /^(arrow.*|home|[def])$/i
        : /^f([1357]|1[0-2])$/i
    if (ofBrowser.test(key) && !inText) event.preventDefault()
  })
  if (self !== top) return
  // Closing a window must be a question, as only questions reach the main process. Leaving the page is none.
  let leaving = false
  navigation.addEventListener('navigate', event => (leaving = !event.hashChange))
  window.addEventListener('beforeunload', event => {
    if (!leaving) event.preventDefault()
  })
}

// Run from its TypeScript source the shell has helper calls in its functions that a page does not know.
const helpers = 'const __name = value => value;'

/** Source text that calls a function of ours in a page; it must not use anything from outside itself. */
export const callInPage = <A extends unknown[]>(code: (...args: A) => unknown, ...args: A): string =>
  `{ ${helpers} (${code})(${args.map(arg => JSON.stringify(arg)).join()}) }`

export const mannersScript = (): string => callInPage(keepManners)

/** The script for `Page.addScriptToEvaluateOnNewDocument`: the preload, and what it needs. */
export function preloadScript(settings: PageSettings, preload: string): string {
  return `{ ${helpers}
if (self === top && location.origin === ${JSON.stringify(settings.origin)})
(${preparePage})((${createMessageCodec})(), ${JSON.stringify(settings)}, ${filmSources}, function (require, module, exports, process) {
${preload}
});
}`
}
