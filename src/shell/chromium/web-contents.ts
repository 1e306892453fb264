import type { IpcMainEvent, LoadFileOptions, WebContents, WebFrameMain, WebPreferences } from 'electron'
import { randomBytes } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { relative, resolve, sep } from 'node:path'
import { types } from 'node:util'
import { Script } from 'node:vm'
import type { WebSocket } from 'ws'
import type { OpenedPage } from './browser'
import type { DevToolsSession } from './devtools'
import { happenings, preventable } from './events'
import { answerInvoke, deliver } from './ipc-main'
import { createMessageCodec } from './message-codec'
import { pageScript, type MainMessage, type PageMessage } from './page-script'
import { blankPage, pageOrigin } from './page-server'
import { programFolder } from './paths'
import { runtime } from './runtime'

const codec = createMessageCodec(types.isProxy)

/** The requests a page makes of its window. */
export interface PageWindow {
  drag(phase: 'start' | 'move' | 'end', x: number, y: number): void
  toggleMaximize(): void
}

let lastId = 0

export class ShellWebContents extends EventEmitter implements Partial<Omit<WebContents, keyof EventEmitter>> {
  readonly id = ++lastId
  readonly mainFrame: WebFrameMain
  private devtools?: DevToolsSession
  private socket?: WebSocket
  private readonly unsent: (string | Uint8Array)[] = []
  private flushing = false
  private url = ''
  private loading = false
  private destroyed = false
  /** Asked for before there was a page to show it. */
  private waitingUrl?: string
  private readonly stopSockets: () => void
  private readonly socketPath: string

  constructor(
    private readonly preferences: WebPreferences,
    private readonly window: PageWindow,
  ) {
    super()
    const secret = randomBytes(16).toString('hex')
    ;[this.socketPath, this.stopSockets] = runtime().server.takeSockets(secret, (socket, pageUrl) => {
      this.url = pageUrl
      this.takeSocket(socket)
    })
    this.mainFrame = this.describeFrame()
    happenings.emit('web-contents-created', {}, this)
  }

  // ── Loading

  async loadURL(url: string): Promise<void> {
    const loaded = new Promise<void>((done, failed) => {
      const finish = () => {
        this.off('did-fail-load', fail)
        done()
      }
      const fail = (_event: unknown, code: number, description: string, failedUrl: string) => {
        this.off('did-finish-load', finish)
        failed(
          Object.assign(new Error(`${description} (${code}) loading '${failedUrl}'`), { code: description }),
        )
      }
      this.once('did-finish-load', finish)
      this.once('did-fail-load', fail)
    })
    loaded.catch(() => {})
    this.loading = true
    if (this.devtools) this.navigate(url)
    else this.waitingUrl = url
    return loaded
  }

  /** A file of the program, as a page of the program's own origin. */
  loadFile(file: string, { hash, search, query }: LoadFileOptions = {}): Promise<void> {
    const path = relative(programFolder(), resolve(programFolder(), file))
    if (path.startsWith('..')) throw new Error(`${file} does not belong to the program`)
    const url = new URL(path.split(sep).map(encodeURIComponent).join('/'), `${pageOrigin}/`)
    url.search = search ?? new URLSearchParams(query as Record<string, string>).toString()
    url.hash = hash ?? ''
    return this.loadURL(url.href)
  }

  /** What a window that is about to open should open with. */
  addressToOpen(): string | undefined {
    const url = this.waitingUrl
    this.waitingUrl = undefined
    return url
  }

  getURL(): string {
    return this.url
  }

  isLoading(): boolean {
    return this.loading
  }

  /** The only windows here are those of the main process, which is what the client wants as well. */
  setWindowOpenHandler(): void {}

  reload(): void {
    this.devtools?.tell('Page.reload')
  }

  private navigate(url: string): void {
    this.devtools!.send('Page.navigate', { url }).then(
      ({ errorText }) => errorText && this.reportFailure(errorText, url),
      () => {},
    )
  }

  private reportFailure(errorText: string, url: string): void {
    this.loading = false
    this.emit('did-fail-load', {}, -2, errorText.replace(/^net::/, ''), url, true)
  }

  // ── Messages

  send(channel: string, ...args: unknown[]): void {
    this.post({ kind: 'send', channel, args })
  }

  private post(message: MainMessage): void {
    if (this.destroyed) return
    this.unsent.push(codec.encode(message))
    if (this.flushing) return
    // All that is said in one go travels together: a busy store sends thousands of small messages a second.
    this.flushing = true
    queueMicrotask(() => {
      this.flushing = false
      this.flush()
    })
  }

  /** A page that is still loading gets its messages as soon as it can take them. */
  private flush(): void {
    if (this.socket?.readyState !== 1 /* open */) return
    const texts: string[] = []
    const sendTexts = () => {
      if (texts.length > 0) this.socket!.send(codec.join(texts.splice(0)))
    }
    for (const message of this.unsent.splice(0)) {
      if (typeof message === 'string') {
        texts.push(message)
      } else {
        sendTexts()
        this.socket.send(message)
      }
    }
    sendTexts()
  }

  private takeSocket(socket: WebSocket): void {
    this.socket?.close()
    this.socket = socket
    socket.on('error', () => {})
    socket.on('message', (data: Buffer, isBinary: boolean) => {
      this.receive(codec.decode(isBinary ? data : data.toString()) as PageMessage)
    })
    this.flush()
  }

  private receive(message: PageMessage): void {
    if (message.kind === 'drag') return this.window.drag(message.phase, message.x, message.y)
    if (message.kind === 'title-bar-double-click') return this.window.toggleMaximize()
    const event = {
      type: 'frame',
      processId: 0,
      frameId: 1,
      ports: [],
      sender: this as unknown as WebContents,
      senderFrame: this.mainFrame,
      reply: (channel: string, ...args: unknown[]) => this.send(channel, ...args),
    } as unknown as IpcMainEvent
    if (message.kind === 'send') return deliver(message.channel, event, message.args)

    const { id } = message
    answerInvoke(message.channel, event, message.args)
      .then(value => this.post({ kind: 'answer', id, value }))
      // Only the message: the stack of the main process is nobody else's business.
      .catch(error => this.post({ kind: 'failure', id, message: String(error) }))
  }

  private describeFrame(): WebFrameMain {
    const contents = this as ShellWebContents
    const frame = {
      get url() {
        return contents.url
      },
      get origin() {
        return URL.canParse(contents.url) ? new URL(contents.url).origin : 'null'
      },
      get top() {
        return frame
      },
      parent: null,
      frames: [],
      processId: 0,
      routingId: 1,
      name: '',
      isDestroyed: () => contents.destroyed,
      send: (channel: string, ...args: unknown[]) => contents.send(channel, ...args),
      executeJavaScript: (code: string) => contents.executeJavaScript(code),
    }
    return frame as unknown as WebFrameMain
  }

  // ── The page itself

  /** Called while the new page is still held back, so that nothing of it runs before the preload. */
  attach({ session, targetId }: OpenedPage): void {
    this.devtools = session
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.url = frame.url + (frame.urlFragment ?? '')
      if (frame.unreachableUrl) return this.reportFailure('ERR_FAILED', frame.unreachableUrl)
      this.emit('did-navigate', {}, this.url, 200, 'OK')
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== targetId) return
      this.url = url
      this.emit('did-navigate-in-page', {}, url, true, 0, 0)
    })
    session.on('Page.domContentEventFired', () => this.isOpen() && this.emit('dom-ready', {}))
    session.on('Page.loadEventFired', () => {
      if (!this.isOpen()) return
      this.loading = false
      this.emit('did-stop-loading', {})
      this.emit('did-finish-load', {})
    })
    let painted = false
    session.on('Page.lifecycleEvent', ({ name }) => {
      if (name !== 'firstPaint' || painted || !this.isOpen()) return
      painted = true
      this.emit('first-paint')
    })
    session.on('Inspector.targetCrashed', () => {
      const details = { reason: 'crashed', exitCode: 1 }
      this.emit('render-process-gone', {}, details)
      happenings.emit('render-process-gone', {}, this, details)
    })
    session.tell('Inspector.enable')
    session.tell('Page.enable')
    session.tell('Page.setLifecycleEventsEnabled', { enabled: true })
    session.tell('Page.addScriptToEvaluateOnNewDocument', { source: this.script() })
    // Asked for while the window was opening with something else.
    const url = this.addressToOpen()
    if (url) this.navigate(url)
  }

  /** False while there is only the shell's own blank page. */
  private isOpen(): boolean {
    return this.url !== '' && !this.url.startsWith(blankPage)
  }

  private script(): string {
    const { preload, additionalArguments = [] } = this.preferences
    let source = ''
    try {
      if (preload) {
        source = readFileSync(preload, 'utf8')
        new Script(`(function () {${source}\n})`, { filename: preload })
      }
    } catch (error) {
      console.error('Unable to load preload script:', preload, error)
      this.emit('preload-error', {}, preload, error)
      source = ''
    }
    const argv = [process.execPath, ...additionalArguments]
    return pageScript({ origin: pageOrigin, socket: this.socketPath, argv }, source)
  }

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    if (!this.devtools) await new Promise(ready => this.once('dom-ready', ready))
    const { result, exceptionDetails } = await this.devtools!.send('Runtime.evaluate', {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    }
    return result.value
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  markDestroyed(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.stopSockets()
    this.socket?.terminate()
    this.emit('destroyed', preventable())
  }
}
