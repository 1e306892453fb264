import { randomBytes } from 'node:crypto'
import { types } from 'node:util'
import type { WebSocket } from 'ws'
import { createMessageCodec } from './message-codec'
import type { MainMessage, PageMessage } from './page-script'
import { runtime } from './runtime'

const codec = createMessageCodec(types.isProxy)

interface Listener {
  /** One of our documents has connected. */
  onPage(url: string): void
  onMessage(message: PageMessage): void
}

/**
 * The connection between the main process and the page of one window. It is a socket of the page server and not
 * DevTools, which is slower, above all with pictures and recordings.
 */
export class PageSocket {
  /** Only the page's preload knows this path. */
  readonly path: string
  readonly close: () => void
  private socket?: WebSocket
  private readonly unsent: (string | Uint8Array)[] = []
  private flushing = false

  constructor(listener: Listener) {
    const secret = randomBytes(16).toString('hex')
    const [path, refuse] = runtime().server.takeSockets(secret, (socket, pageUrl) => {
      this.socket?.close()
      this.socket = socket
      listener.onPage(pageUrl)
      socket.on('error', () => {})
      socket.on('message', (data: Buffer, isBinary: boolean) => {
        listener.onMessage(codec.decode(isBinary ? data : data.toString()) as PageMessage)
      })
      this.flush()
    })
    this.path = path
    this.close = () => {
      refuse()
      this.socket?.terminate()
    }
  }

  /** A page that is still loading gets its messages as soon as it can take them. */
  send(message: MainMessage): void {
    this.unsent.push(codec.encode(message))
    if (this.flushing) return
    // Messages of one tick are batched: a busy store sends thousands of small messages a second.
    this.flushing = true
    queueMicrotask(() => {
      this.flushing = false
      this.flush()
    })
  }

  private flush(): void {
    const { socket } = this
    if (socket?.readyState !== 1 /* open */) return
    const texts: string[] = []
    const sendTexts = () => {
      if (texts.length > 0) socket.send(codec.join(texts.splice(0)))
    }
    for (const message of this.unsent.splice(0)) {
      if (typeof message === 'string') {
        texts.push(message)
      } else {
        sendTexts()
        socket.send(message)
      }
    }
    sendTexts()
  }
}
