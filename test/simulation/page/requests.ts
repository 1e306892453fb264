/** A page's `XMLHttpRequest` and `WebSocket`. */
import type { DOMWindow } from 'jsdom'
import type { CallListener } from '../world/line'
import { bodyOf, type Network } from '../world/network'
import type { HttpReply, HttpRequest } from '../world/school'
import type { SocketEnd } from '../world/sockets'

const eventNames = [
  'readystatechange',
  'loadstart',
  'progress',
  'load',
  'error',
  'abort',
  'timeout',
  'loadend',
]

export function requestClasses(window: DOMWindow, network: Network, setTimeout: DOMWindow['setTimeout']) {
  const { EventTarget, Event, ProgressEvent, MessageEvent, CloseEvent } = window
  const fire = (target: EventTarget, event: Event) => {
    const listener = (target as unknown as Record<string, unknown>)[`on${event.type}`]
    if (typeof listener === 'function')
      target.addEventListener(event.type, listener as () => void, { once: true })
    target.dispatchEvent(event)
  }

  class PlayedRequest extends EventTarget {
    static readonly [key: string]: unknown
    readonly upload = new EventTarget()
    readyState = 0
    status = 0
    statusText = ''
    responseURL = ''
    responseType = ''
    timeout = 0
    withCredentials = false
    private request: HttpRequest = { method: 'GET', url: '', headers: {} }
    private reply?: HttpReply
    private pieces: Buffer[] = []
    private text = ''
    private readonly decoder = new TextDecoder()
    private hangUp = () => {}

    open(method: string, url: string): void {
      this.request = { method, url: new URL(url, window.location.href).href, headers: {} }
      this.readyState = 1
    }

    setRequestHeader(name: string, value: string): void {
      this.request.headers[name.toLowerCase()] = value
    }

    overrideMimeType(): void {}

    send(body?: unknown): void {
      void bodyOf(body, this.request.headers, window).then(content => {
        if (this.readyState !== 1) return
        this.hangUp = network.call({ ...this.request, body: content }, this.listener, this.withCredentials)
        if (this.timeout) setTimeout(() => this.readyState < 4 && this.fail('timeout'), this.timeout)
      })
    }

    private readonly listener: CallListener = {
      onHead: reply => {
        this.reply = reply
        this.status = reply.status
        this.responseURL = this.request.url
        this.change(2)
      },
      onData: piece => {
        this.pieces.push(piece)
        this.text += this.decoder.decode(piece, { stream: true })
        this.change(3)
        fire(this, new ProgressEvent('progress', { loaded: this.pieces.length }))
      },
      onEnd: () => {
        this.change(4)
        fire(this.upload, new ProgressEvent('load'))
        for (const type of ['load', 'loadend']) fire(this, new ProgressEvent(type))
      },
      onFail: () => this.fail('error'),
    }

    private change(state: number): void {
      this.readyState = state
      fire(this, new Event('readystatechange'))
    }

    private fail(type: 'error' | 'abort' | 'timeout'): void {
      this.hangUp()
      this.status = 0
      this.reply = undefined
      this.change(4)
      for (const each of [type, 'loadend']) fire(this, new ProgressEvent(each))
    }

    abort(): void {
      if (this.readyState > 0 && this.readyState < 4) this.fail('abort')
    }

    get responseText(): string {
      return this.text
    }

    get response(): unknown {
      if (this.responseType === '' || this.responseType === 'text') return this.text
      if (this.readyState < 4) return null
      const content = Buffer.concat(this.pieces)
      if (this.responseType === 'json') return JSON.parse(content.toString())
      const type = this.getResponseHeader('content-type') ?? ''
      return this.responseType === 'blob'
        ? new window.Blob([content], { type })
        : new Uint8Array(content).buffer
    }

    getResponseHeader(name: string): string | null {
      const value = this.reply?.headers[name.toLowerCase()]
      return value === undefined ? null : String(value)
    }

    getAllResponseHeaders(): string {
      const lines = Object.entries(this.reply?.headers ?? {}).filter(([name]) => name !== 'set-cookie')
      return lines.map(([name, value]) => `${name}: ${value}\r\n`).join('')
    }
  }
  for (const name of eventNames) Object.assign(PlayedRequest.prototype, { [`on${name}`]: null })

  class PlayedSocket extends EventTarget {
    static readonly CONNECTING = 0
    static readonly OPEN = 1
    static readonly CLOSING = 2
    static readonly CLOSED = 3
    onopen = null
    onmessage = null
    onclose = null
    onerror = null
    readyState = 0
    binaryType = 'blob'
    readonly bufferedAmount = 0
    private end?: SocketEnd

    constructor(readonly url: string) {
      super()
      network.connect(url, end => {
        if (this.readyState !== 0) return end?.close(1001)
        if (!end) return this.fail()
        this.end = end
        this.readyState = 1
        end.on('message', (frame: Buffer, isBinary: boolean) => this.receive(frame, isBinary))
        end.once('close', (code: number, reason: Buffer) => this.lose(code, reason.toString()))
        fire(this, new Event('open'))
      })
    }

    private receive(frame: Buffer, isBinary: boolean): void {
      const binary = () =>
        this.binaryType === 'blob' ? new window.Blob([new Uint8Array(frame)]) : new Uint8Array(frame).buffer
      fire(this, new MessageEvent('message', { data: isBinary ? binary() : frame.toString() }))
    }

    private fail(): void {
      fire(this, new Event('error'))
      this.lose(1006, '')
    }

    private lose(code: number, reason: string): void {
      if (this.readyState === 3) return
      this.readyState = 3
      fire(this, new CloseEvent('close', { code, reason, wasClean: code !== 1006 }))
    }

    send(data: string | ArrayBuffer | Uint8Array): void {
      if (this.readyState === 0)
        throw new window.DOMException('Still in CONNECTING state', 'InvalidStateError')
      this.end?.send(typeof data === 'string' ? data : Buffer.from(data as ArrayBuffer))
    }

    close(code = 1005, reason = ''): void {
      if (this.readyState >= 2) return
      this.readyState = 2
      this.end?.close(code, reason)
      setTimeout(() => this.lose(code, reason), 0)
    }
  }

  return { XMLHttpRequest: PlayedRequest, WebSocket: PlayedSocket }
}
