import type { IpcMainEvent, WebContents, WebFrameMain, WebPreferences } from 'electron'
import type { Protocol } from 'devtools-protocol'
import { readFileSync } from 'node:fs'
import { Script } from 'node:vm'
import type { OpenedPage } from './browser'
import type { DevToolsSession } from './devtools'
import { shellEvents, preventable } from './events'
import { takeOverFileFields } from './file-fields'
import { onPageKey } from './global-shortcut'
import { answerInvoke, deliver } from './ipc-main'
import { ShellImage } from './native-image'
import { PageSocket } from './page-socket'
import { PageLoading } from './page-loading'
import { PageRequests } from './page-requests'
import {
  browserDefaultsScript,
  callInPage,
  closePromptScript,
  captureChannel,
  framePreloadScript,
  preloadScript,
  type PageMessage,
} from './page-script'
import { pageOrigin } from './page-server'
import { movePointer } from './page-window'
import { runtime } from './runtime'
import { styleTransparentPage } from './transparent-page'
import type { RequestFrame } from './web-request'

/** What the page asks of its window. */
export interface PageWindow {
  drag(phase: 'start' | 'move' | 'end', x: number, y: number): void
  toggleMaximize(): void
  onCloseRequest(): void
  /** The browser is about to close the window; false keeps it. */
  mayClose(): boolean
  /** The page's own `alert` and `confirm`. */
  ask(type: string, message: string): Promise<boolean>
}

type OpenHandler = Parameters<WebContents['setWindowOpenHandler']>[0]
type OpenDetails = Parameters<OpenHandler>[0]

let lastId = 0

export class ShellWebContents extends PageLoading {
  readonly id = ++lastId
  readonly mainFrame: WebFrameMain
  private readonly socket: PageSocket
  private devtools?: DevToolsSession
  private requests?: PageRequests
  private targetId = ''
  /** The frames inside the page, by their DevTools ids. */
  private readonly frames = new Map<string, { parentId?: string; origin?: string }>()
  /** 0 until the page makes its first request; pages of ours do so at their very start. */
  private processId = 0
  private preloadSource = ''
  private crashed = false
  private destroyed = false
  private openHandler?: OpenHandler
  private lastOpened?: Protocol.Page.WindowOpenEvent

  constructor(
    private readonly preferences: WebPreferences,
    private readonly window: PageWindow,
  ) {
    super()
    this.socket = new PageSocket({
      onPage: url => (this.url = url),
      onMessage: message => this.onMessage(message),
    })
    this.mainFrame = this.describeFrame()
    this.on('newListener', event => event === 'will-navigate' && setImmediate(() => this.requests?.update()))
    shellEvents.emit('web-contents-created', {}, this)
  }

  // ── Messages

  send(channel: string, ...args: unknown[]): void {
    this.socket.send({ kind: 'send', channel, args })
  }

  private onMessage(message: PageMessage): void {
    if (this.destroyed) return // batched with a message that closed the window
    if (message.kind === 'drag') return this.window.drag(message.phase, message.x, message.y)
    if (message.kind === 'close') return this.window.onCloseRequest()
    if (message.kind === 'key') return onPageKey(message.accelerator)
    if (message.kind === 'title-bar-double-click') return this.window.toggleMaximize()
    if (message.kind === 'clear-cache')
      return this.devtools?.tell('Memory.simulatePressureNotification', { level: 'critical' })
    const event = {
      type: 'frame',
      processId: this.processId,
      frameId: 1,
      ports: [],
      sender: this as unknown as WebContents,
      senderFrame: this.mainFrame,
      reply: (channel: string, ...args: unknown[]) => this.send(channel, ...args),
    } as unknown as IpcMainEvent
    if (message.kind === 'send') return deliver(message.channel, event, message.args)

    const { id } = message
    answerInvoke(message.channel, event, message.args)
      .then(value => this.destroyed || this.socket.send({ kind: 'answer', id, value }))
      // Only the message: pages must not see the main process's stack.
      .catch(error => this.destroyed || this.socket.send({ kind: 'failure', id, message: String(error) }))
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
      get processId() {
        return contents.processId
      },
      get top() {
        return frame
      },
      parent: null,
      frames: [],
      routingId: 1,
      name: '',
      isDestroyed: () => contents.destroyed,
      send: (channel: string, ...args: unknown[]) => contents.send(channel, ...args),
      executeJavaScript: (code: string) => contents.executeJavaScript(code),
    }
    return frame as unknown as WebFrameMain
  }

  // ── The page behind it

  /** Called while the new page is still paused, so that nothing of it runs before the preload. */
  attach(page: OpenedPage): void {
    const { session, targetId } = page
    this.devtools = session
    this.targetId = targetId
    session.on('Page.frameStartedNavigating', () => this.requests?.expectProcess())
    // Without user activation, a window closes without the beforeunload prompt.
    session.on('Page.domContentEventFired', () => {
      session.tell('Runtime.evaluate', { expression: '0', userGesture: true })
    })
    session.on('Page.windowOpen', opened => (this.lastOpened = opened))
    session.on('Page.javascriptDialogOpening', async ({ type, message }) => {
      const accept =
        type === 'beforeunload'
          ? this.leaving || this.window.mayClose()
          : await this.window.ask(type, message)
      session.tell('Page.handleJavaScriptDialog', { accept })
    })
    session.on('Inspector.targetCrashed', () => this.onCrash())

    this.requests = new PageRequests(session, {
      id: this.id,
      frameOf: this.frameOf,
      asksToNavigate: () => this.listenerCount('will-navigate') > 0,
      mayNavigate: (url, frameId) => frameId !== targetId || this.mayNavigate(url),
      acceptCertificate: this.acceptCertificate,
      onProcess: pid => {
        if (!this.leaving) this.processId = pid
        return !this.leaving
      },
    })
    this.preloadSource = this.readPreload()
    this.watchFrames(session)
    this.watchForHangs(session)
    session.tell('Inspector.enable')
    session.tell('Page.addScriptToEvaluateOnNewDocument', { source: this.preload() })
    // The window manager asks Chromium to close this window; for a transparent one it asks our holder.
    if (page.wid && page.transparency !== 'alpha') {
      session.tell('Page.addScriptToEvaluateOnNewDocument', { source: closePromptScript() })
    }
    styleTransparentPage(page)
    this.follow(session, targetId, page.transparency === 'alpha')
  }

  protected onNewDocument(): void {
    this.crashed = false
    this.processId = 0
  }

  /** Frames from other sites have their own process and session. */
  private watchFrames(page: DevToolsSession): void {
    page.on('Page.frameAttached', ({ frameId, parentFrameId }) =>
      this.frames.set(frameId, { parentId: parentFrameId }),
    )
    page.on('Page.frameNavigated', ({ frame: { id, parentId, url } }) => {
      if (!parentId) this.frames.clear()
      this.frames.set(id, { parentId, origin: /^https?:/.test(url) ? new URL(url).origin : undefined })
    })
    page.tell('Page.addScriptToEvaluateOnNewDocument', { source: browserDefaultsScript() })
    takeOverFileFields(page, this)
    if (this.preferences.nodeIntegrationInSubFrames)
      page.tell('Page.addScriptToEvaluateOnNewDocument', { source: framePreloadScript(this.preloadSource) })
    page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const child = page.child(sessionId)
      if (targetInfo.type === 'iframe') this.attachFrame(child)
      else child.tell('Runtime.runIfWaitingForDebugger')
    })
    page.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      // Chromium pauses new workers and worklets too, whatever the filter says, so they have to be resumed.
      filter: [{ type: 'iframe' }, { type: 'worker' }, { type: 'worklet' }],
    })
  }

  private attachFrame(frame: DevToolsSession): void {
    const { id, frameOf, acceptCertificate } = this
    new PageRequests(frame, { id, frameOf, acceptCertificate })
    frame.on('Page.windowOpen', opened => (this.lastOpened = opened))
    frame.tell('Page.enable')
    this.watchFrames(frame)
    frame.tell('Runtime.runIfWaitingForDebugger')
  }

  /** A blank frame has its parent's origin. */
  private readonly frameOf = (frameId: string): RequestFrame => {
    const { parentId, origin } = this.frames.get(frameId) ?? {}
    if (frameId === this.targetId) return this.mainFrame
    const parent = this.frameOf(parentId ?? this.targetId)
    return { origin: origin ?? parent.origin, parent }
  }

  private readPreload(): string {
    const { preload } = this.preferences
    if (!preload) return ''
    try {
      const source = readFileSync(preload, 'utf8')
      new Script(`(function () {${source}\n})`, { filename: preload })
      return source
    } catch (error) {
      console.error('Unable to load preload script:', preload, error)
      this.emit('preload-error', {}, preload, error)
      return ''
    }
  }

  private preload(): string {
    const argv = [process.execPath, ...(this.preferences.additionalArguments ?? [])]
    const settings = { origin: pageOrigin, socket: this.socket.path, argv, captureChannel }
    return preloadScript(settings, this.preloadSource)
  }

  private readonly acceptCertificate = (url: string, problem: string): Promise<boolean> => {
    const certificate = { data: '', subjectName: new URL(url).hostname }
    return new Promise(done => {
      const event = preventable()
      shellEvents.emit('certificate-error', event, this, url, `net::${problem}`, certificate, done, true)
      if (!event.defaultPrevented) done(false)
    })
  }

  /** A page that does not answer a ping within 30 s is reported as unresponsive. */
  private watchForHangs(session: DevToolsSession): void {
    /** Counted, so that a client that was stopped for a while doesn't blame the page. */
    let ticks = 0
    const answered = () => {
      if (ticks > 3 && !this.destroyed) this.emit('responsive')
      ticks = 0
    }
    const timer = setInterval(() => {
      if (this.listenerCount('unresponsive') === 0) return
      if (++ticks === 1) session.send('Runtime.evaluate', { expression: '0' }).then(answered, answered)
      if (ticks === 4) this.emit('unresponsive')
    }, 10_000)
    void session.ended.then(() => clearInterval(timer))
  }

  forcefullyCrashRenderer(): void {
    this.devtools?.tell('Page.crash')
  }

  private onCrash(): void {
    if (this.crashed) return
    this.crashed = true
    const details = { reason: 'crashed', exitCode: 1 }
    this.emit('render-process-gone', {}, details)
    shellEvents.emit('render-process-gone', {}, this, details)
  }

  // ── Working with the page

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    while (!this.isOpen() || this.loading) await new Promise(ready => this.once('did-stop-loading', ready))
    const { result, exceptionDetails } = await this.devtools!.send('Runtime.evaluate', {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async capturePage(area?: { x: number; y: number; width: number; height: number }): Promise<ShellImage> {
    const clip = area && { ...area, scale: 1 }
    const { data } = await this.devtools!.send('Page.captureScreenshot', { format: 'png', clip })
    return new ShellImage(Buffer.from(data, 'base64'))
  }

  focus(): void {
    this.devtools?.tell('Page.bringToFront')
  }

  /** For a window that lets clicks through and still wants to know where the pointer is. */
  showPointer(x: number, y: number): void {
    this.devtools?.tell('Runtime.evaluate', { expression: callInPage(movePointer, x, y) })
  }

  /** Pages can't be zoomed here: the browser's keys for it are blocked. */
  setZoomFactor(factor: number): void {
    if (factor !== 1) throw new Error('The Chromium shell has no zoom; add it there')
  }

  async setVisualZoomLevelLimits(): Promise<void> {}

  openDevTools(): void {
    runtime().browser.session.tell('Target.openDevTools', { targetId: this.targetId })
  }

  getOSProcessId(): number {
    return this.processId
  }

  setWindowOpenHandler(handler: OpenHandler): void {
    this.openHandler = handler
  }

  /** The page has opened a window: it stays when the handler allows it, or when there is none. */
  allowsPopup(): boolean {
    const { url = '', windowName: frameName = '', windowFeatures = [] } = this.lastOpened ?? {}
    const referrer = { url: this.url, policy: 'default' }
    const details = { url, frameName, features: windowFeatures.join(), disposition: 'new-window', referrer }
    return this.openHandler?.(details as OpenDetails).action !== 'deny'
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  onDestroyed(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.socket.close()
    this.devtools?.end()
    this.emit('destroyed', preventable())
  }
}
