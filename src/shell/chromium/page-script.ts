import { captureSources, type CaptureHelp } from './screen-capture'
import { createMessageCodec, type MessageCodec } from './message-codec'
import {
  blockBrowserDefaults,
  joinMouseMoves,
  moveByTitleBar,
  promptBeforeClosing,
  reportKeys,
} from './page-window'

// This file is compiled with the main process, which has no DOM types; the few it needs are declared here.
declare const window: object
declare const location: { readonly host: string; readonly href: string }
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

/** A message on the socket between a page and the main process. */
export type PageMessage =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'invoke'; channel: string; args: unknown[]; id: number }
  | { kind: 'drag'; phase: 'start' | 'move' | 'end'; x: number; y: number }
  | { kind: 'title-bar-double-click' }
  | { kind: 'close' }
  | { kind: 'clear-cache' }
  | { kind: 'key'; accelerator: string }
export type MainMessage =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }

export interface PageSettings {
  /** The origin of our pages; no other gets the preload. */
  origin: string
  /** Path of this page's message socket. It holds a secret that only this script sees. */
  socket: string
  argv: string[]
  captureChannel: string
}

export const captureChannel = '-shell/capture'

interface Parts {
  codec: MessageCodec
  settings: PageSettings
  moveByTitleBar: typeof moveByTitleBar
  reportKeys: typeof reportKeys
  captureSources: typeof captureSources
  runPreload: typeof runPreload
}
type Preload = (require: unknown, module: unknown, exports: unknown, process: unknown) => void

/**
 * Runs in the page before everything else and gives the preload the part of Electron that it may use. The
 * preload and the page share one world here; what is not handed over stays inside this function.
 */
function preparePage({ codec, settings, ...parts }: Parts, preload: Preload): void {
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
    off(channel: string, listener: Listener) {
      listeners.set(channel, listeners.get(channel)?.filter(other => other !== listener) ?? [])
      return ipcRenderer
    },
  }

  parts.moveByTitleBar(post)
  parts.reportKeys(post)
  // A transparent window would close without the 'close' event.
  Object.assign(window, { close: () => post({ kind: 'close' }) })
  const askForCapture =
    (what: keyof CaptureHelp) =>
    (...args: unknown[]) =>
      ipcRenderer.invoke(`${settings.captureChannel}/${what}`, ...args)
  parts.captureSources({
    prepare: askForCapture('prepare'),
    picture: askForCapture('picture'),
    covered: askForCapture('covered'),
    answered: askForCapture('answered'),
    stream: askForCapture('stream'),
    endStream: askForCapture('endStream'),
    choose: askForCapture('choose'),
  } as CaptureHelp)
  const webFrame = { clearCache: () => post({ kind: 'clear-cache' }) }
  parts.runPreload(preload, { ipcRenderer, webFrame }, settings.argv)
}

/** Runs in a page or a frame. `electron` is what the preload gets of that module besides `contextBridge`. */
function runPreload(preload: Preload, electron: object, argv: string[]): void {
  const contextBridge = {
    exposeInMainWorld(name: string, api: unknown) {
      if (name in window)
        throw new Error(`Cannot bind an API on top of an existing property on the window object`)
      Object.defineProperty(window, name, { value: Object.freeze(api), enumerable: true })
    },
  }

  const modules: Record<string, unknown> = { electron: { contextBridge, ...electron } }
  const require = (name: string) => {
    if (name in modules) return modules[name]
    throw new Error(`module not found: ${name}`)
  }
  const process = { argv, env: {}, platform: 'linux', type: 'renderer', versions: {} }
  const module = { exports: {} }
  preload(require, module, module.exports, process)
}

// Under tsx, functions contain calls to a helper that the page lacks.
const helpers = 'const __name = value => value;'

/** Source text that calls a function of ours in a page; it must not use anything from outside itself. */
export const callInPage = <A extends unknown[]>(code: (...args: A) => unknown, ...args: A): string =>
  `{ ${helpers} (${code})(${args.map(arg => JSON.stringify(arg)).join()}) }`

export const browserDefaultsScript = (): string =>
  callInPage(blockBrowserDefaults) + callInPage(joinMouseMoves)

export const closePromptScript = (): string => callInPage(promptBeforeClosing)

/** The script for `Page.addScriptToEvaluateOnNewDocument`: the preload, and what it needs. */
export function preloadScript(settings: PageSettings, preload: string): string {
  return `{ ${helpers}
if (self === top && location.origin === ${JSON.stringify(settings.origin)})
(${preparePage})({
  codec: (${createMessageCodec})(),
  settings: ${JSON.stringify(settings)},
  moveByTitleBar: ${moveByTitleBar},
  reportKeys: ${reportKeys},
  captureSources: ${captureSources},
  runPreload: ${runPreload},
}, function (require, module, exports, process) {
${preload}
});
}`
}

/** The preload for frames. It shares its world with an outside page here, so it gets no `ipcRenderer`. */
export function framePreloadScript(preload: string): string {
  return `{ ${helpers}
if (self !== top)
(${runPreload})(function (require, module, exports, process) {
${preload}
}, {}, []);
}`
}
