import type { Protocol } from 'devtools-protocol'
import { readSetCookie } from './cookies'
import type { DevToolsSession } from './devtools'
import {
  changeRequestHeaders,
  changeResponseHeaders,
  heldBack,
  rulesChanged,
  type RequestFrame,
} from './web-request'

type Paused = Protocol.Fetch.RequestPausedEvent
type Entry = Protocol.Fetch.HeaderEntry

/** Callbacks about a page's requests. */
export interface RequestWatcher {
  readonly id: number
  frameOf(frameId: string): RequestFrame
  /** Whether 'will-navigate' has a listener. */
  asksToNavigate?(): boolean
  mayNavigate?(url: string, frameId: string): boolean
  /** Decides whether to accept an untrusted certificate. */
  acceptCertificate(url: string, problem: string): Promise<boolean>
  /** False during a navigation, when the process id may still be the old document's. */
  onProcess?(pid: number): boolean
}

/** Intercepts the requests of a page, or of a frame with a process of its own, as far as there are rules for them. */
export class PageRequests {
  private watchesNetwork = false
  /** A paused response has no cookies; they arrive in a separate event, before or after it. */
  private readonly rawHeaders = new Map<string, string[]>()
  private readonly awaited = new Map<string, () => void>()
  /** Requests that went to the network. Cached responses have no cookies to wait for. */
  private readonly sent = new Set<string>()
  /** The cookies that a rule has kept from a request. */
  private readonly withheld = new Map<string, Protocol.Network.Cookie[]>()

  constructor(
    private readonly session: DevToolsSession,
    private readonly watcher: RequestWatcher,
  ) {
    session.on('Fetch.requestPaused', request => void this.onPaused(request))
    session.on('Network.responseReceivedExtraInfo', ({ requestId, headers }) => {
      const cookies = Object.entries(headers).find(([name]) => name.toLowerCase() === 'set-cookie')?.[1]
      this.rawHeaders.set(requestId, cookies?.split('\n') ?? [])
      this.awaited.get(requestId)?.()
    })
    session.on('Network.requestWillBeSentExtraInfo', ({ requestId }) => this.sent.add(requestId))
    session.on('Network.loadingFinished', ({ requestId }) => this.forget(requestId))
    session.on('Network.loadingFailed', ({ requestId }) => this.forget(requestId))
    session.on('Network.webSocketCreated', ({ requestId }) => this.learnProcess(requestId))
    session.on('Network.requestWillBeSent', ({ requestId }) => this.learnProcess(requestId))
    session.on('Security.certificateError', ({ eventId, errorType, requestURL }) => {
      void watcher.acceptCertificate(requestURL, errorType).then(accepted => {
        session.tell('Security.handleCertificateError', { eventId, action: accepted ? 'continue' : 'cancel' })
      })
    })
    session.tell('Security.enable')
    session.tell('Security.setOverrideCertificateErrors', { override: true })
    this.expectProcess()
    this.update()
    rulesChanged.on('change', this.update)
    void session.ended.then(() => rulesChanged.off('change', this.update))
  }

  readonly update = (): void => {
    const received = heldBack('received')
    const patterns: Protocol.Fetch.RequestPattern[] = [
      ...heldBack('beforeSend').map(pattern => ({ ...pattern, requestStage: 'Request' as const })),
      ...received.map(pattern => ({ ...pattern, requestStage: 'Response' as const })),
      ...(this.watcher.asksToNavigate?.()
        ? [{ urlPattern: '*', resourceType: 'Document' as const, requestStage: 'Request' as const }]
        : []),
    ]
    if (received.length > 0) this.watchNetwork(true)
    if (patterns.length > 0) this.session.tell('Fetch.enable', { patterns })
    else this.session.tell('Fetch.disable')
  }

  /** A new document may run in another process. Only its request ids reveal the process id. */
  expectProcess(): void {
    if (this.watcher.onProcess) this.watchNetwork(true)
  }

  private learnProcess(requestId: string): void {
    const [, process] = /^(\d+)\.\d+$/.exec(requestId) ?? []
    if (!process) return
    const pid = Number(process) % 1_000_000_000 // the sandbox adds an offset of one billion
    if (this.watcher.onProcess?.(pid)) this.watchNetwork(false)
  }

  /** Only while it is needed: it reports every message of every socket, ours included. */
  private watchNetwork(on: boolean): void {
    if (on === this.watchesNetwork || (!on && heldBack('received').length > 0)) return
    this.watchesNetwork = on
    if (on)
      this.session.tell('Network.enable', {
        maxTotalBufferSize: 0,
        maxResourceBufferSize: 0,
        maxPostDataSize: 0,
      })
    else this.session.tell('Network.disable')
  }

  private async onPaused(paused: Paused): Promise<void> {
    const { requestId, request } = paused
    try {
      if (paused.responseStatusCode === undefined && !paused.responseErrorReason) await this.onRequest(paused)
      else if (paused.responseErrorReason) this.session.tell('Fetch.continueResponse', { requestId })
      else await this.onResponse(paused, paused.responseStatusCode!)
    } catch (error) {
      console.error(`A rule for ${new URL(request.url).host} failed:`, error)
      this.session.tell('Fetch.continueRequest', { requestId })
    }
  }

  private async onRequest(paused: Paused): Promise<void> {
    const { requestId, request, resourceType, frameId, networkId = '' } = paused
    const leaves = resourceType === 'Document' && this.watcher.mayNavigate?.(request.url, frameId) === false
    const headers = leaves ? undefined : await changeRequestHeaders(this.describe(paused), request.headers)
    if (!headers) {
      this.session.tell('Fetch.failRequest', {
        requestId,
        errorReason: leaves ? 'Aborted' : 'BlockedByClient',
      })
    } else if (headers === request.headers) {
      this.session.tell('Fetch.continueRequest', { requestId })
    } else {
      const entries = Object.entries(headers).map(([name, value]) => ({ name, value }))
      if (request.headers['Cookie'] && !headers['Cookie']) {
        // Chromium would add them again.
        entries.push({ name: 'Cookie', value: '' })
        const { cookies } = await this.session.send('Network.getCookies', { urls: [request.url] })
        this.withheld.set(networkId, cookies)
      }
      this.session.tell('Fetch.continueRequest', { requestId, headers: entries })
    }
  }

  private async onResponse(paused: Paused, status: number): Promise<void> {
    const { requestId, request, resourceType, networkId = '', responseHeaders = [] } = paused
    const visible = responseHeaders.filter(({ name }) => !isCookie(name))
    const previous = this.withheld.get(networkId)
    const cookies = (await this.cookiesOf(networkId)).map(value => ({ name: 'Set-Cookie', value }))
    const before = [...visible, ...cookies]
    const after = await changeResponseHeaders(this.describe(paused), status, before)
    if (!after) return this.session.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })

    await this.storeCookies(
      request.url,
      cookies,
      after.headers.filter(({ name }) => isCookie(name)),
      previous,
    )
    const shown = after.headers.filter(({ name }) => !isCookie(name))
    if (after.status === status && text(shown) === text(visible)) {
      return this.session.tell('Fetch.continueResponse', { requestId })
    }
    const changed = { requestId, responseCode: after.status, responseHeaders: shown }
    const isRedirect = status >= 300 && status < 400
    if (resourceType !== 'Document' || isRedirect) return this.session.tell('Fetch.continueResponse', changed)
    // Otherwise Chromium still decides by the original headers whether the page may be embedded.
    const { body, base64Encoded } = await this.session.send('Fetch.getResponseBody', { requestId })
    const encoded = base64Encoded ? body : Buffer.from(body).toString('base64')
    this.session.tell('Fetch.fulfillRequest', { ...changed, body: encoded })
  }

  private async cookiesOf(networkId: string): Promise<string[]> {
    if (this.sent.has(networkId) && !this.rawHeaders.has(networkId)) {
      await new Promise<void>(done => {
        this.awaited.set(networkId, done)
        setTimeout(done, 1000) // continue without the cookies
      })
      this.awaited.delete(networkId)
    }
    const cookies = this.rawHeaders.get(networkId) ?? []
    this.forget(networkId) // a redirect reuses the request id
    return cookies
  }

  private forget(networkId: string): void {
    this.rawHeaders.delete(networkId)
    this.sent.delete(networkId)
    this.withheld.delete(networkId)
  }

  /**
   * The browser has already processed the original cookies, so those that a rule changed are set explicitly, and one
   * that it dropped gets its `previous` value again.
   */
  private async storeCookies(
    url: string,
    before: Entry[],
    after: Entry[],
    previous: Protocol.Network.CookieParam[] = [],
  ): Promise<void> {
    if (text(before) === text(after)) return
    const wanted = after.map(({ value }) => readSetCookie(value, url))
    const unwanted = before
      .map(({ value }) => readSetCookie(value, url))
      .filter(cookie => !wanted.some(other => other?.name === cookie?.name))
      .map(
        cookie => previous.find(({ name }) => name === cookie?.name) ?? (cookie && { ...cookie, expires: 1 }),
      )
    const cookies = [...wanted, ...unwanted].filter(cookie => cookie !== undefined)
    await this.session.send('Storage.setCookies', { cookies })
  }

  private describe({ requestId: id, request: { url, method }, resourceType: kind, frameId }: Paused) {
    const frame = this.watcher.frameOf(frameId)
    return { id, url, method, kind, webContentsId: this.watcher.id, frame, initiatorOrigin: frame.origin }
  }
}

const isCookie = (name: string): boolean => name.toLowerCase() === 'set-cookie'
const text = (entries: Entry[]): string => JSON.stringify(entries.map(({ name, value }) => [name, value]))
