import { finalCloseCode, type SfuData, type SfuMethod, type SfuReply } from '@/shared/sfu-messages'
import { SignallingPeer, type PeerHandlers } from '@/shared/signalling-peer'

export interface ChannelHandlers extends PeerHandlers {
  onOpen: () => void
  /** An open channel dropped, and is being reopened. */
  onDisconnected: () => void
  onFailed: (attempt: number) => void
  /** The server ended the channel, or the retries are used up. */
  onClose: (code: number) => void
}

const maxRetries = 10
const retryDelay = (retries: number) => Math.min(1000 * 2 ** retries, 8000)

/** The socket to the SFU, which reconnects by itself. Its URL holds a token: never log it. */
export class SignallingChannel {
  private socket?: WebSocket
  /** Exists while the socket is open. */
  private peer?: SignallingPeer
  private retryTimer?: ReturnType<typeof setTimeout>

  constructor(
    private readonly url: string,
    private readonly handlers: ChannelHandlers,
  ) {
    this.connect(0)
  }

  async request<Method extends SfuMethod>(method: Method, data: SfuData<Method>): Promise<SfuReply<Method>> {
    if (!this.peer) throw new Error('The signalling channel is not open')
    return (await this.peer.request(method, data)) as SfuReply<Method>
  }

  /** Dropped while the channel is not open. */
  notify(method: string): void {
    this.peer?.notify(method)
  }

  /** At once, also if the socket only looks open or waits for its next attempt. */
  reopen(): void {
    const wasOpen = this.peer !== undefined
    // Nobody confirms the end of a dead connection, so it is not waited for.
    this.close()
    this.connect(0)
    if (wasOpen) this.handlers.onDisconnected()
  }

  /** No handler is called afterwards. */
  close(): void {
    clearTimeout(this.retryTimer)
    if (!this.socket) return
    this.socket.onopen = this.socket.onmessage = this.socket.onclose = null
    this.socket.close()
    this.dropPeer()
  }

  private connect(retries: number): void {
    const socket = (this.socket = new WebSocket(this.url))
    socket.onopen = () => {
      this.peer = new SignallingPeer(text => socket.send(text), this.handlers)
      this.handlers.onOpen()
    }
    socket.onmessage = ({ data }) => this.peer?.receive(String(data))
    socket.onclose = ({ code }) => {
      const wasOpen = this.peer !== undefined
      this.dropPeer()
      if (code === finalCloseCode) return this.handlers.onClose(code)
      if (wasOpen) {
        this.connect(0)
        return this.handlers.onDisconnected()
      }
      this.handlers.onFailed(retries + 1)
      if (retries === maxRetries) return this.handlers.onClose(code)
      this.retryTimer = setTimeout(() => this.connect(retries + 1), retryDelay(retries))
    }
  }

  private dropPeer(): void {
    this.peer?.close()
    this.peer = undefined
  }
}
