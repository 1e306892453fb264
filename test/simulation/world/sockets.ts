import { EventEmitter } from 'node:events'

/** How one end reaches the other. What isn't delivered is lost. */
export type Carry = (deliver: () => void) => void

/** One of a web socket's two ends, which are in the same process. It looks as in the package `ws`. */
export class SocketEnd extends EventEmitter {
  static readonly CONNECTING = 0
  static readonly OPEN = 1
  static readonly CLOSING = 2
  static readonly CLOSED = 3
  readonly OPEN = SocketEnd.OPEN
  readyState: number = SocketEnd.OPEN
  readonly bufferedAmount = 0
  peer!: SocketEnd

  static pair(there: Carry, back: Carry): [SocketEnd, SocketEnd] {
    const [near, far] = [new SocketEnd(there), new SocketEnd(back)]
    near.peer = far
    far.peer = near
    return [near, far]
  }

  private constructor(private readonly carry: Carry) {
    super()
  }

  send(data: string | Buffer, { binary = typeof data !== 'string' } = {}): void {
    const frame = Buffer.from(data as Buffer)
    if (this.readyState === SocketEnd.OPEN) this.carry(() => this.peer.receive(frame, binary))
  }

  close(code = 1005, reason = ''): void {
    if (this.readyState === SocketEnd.CLOSED) return
    this.carry(() => this.peer.lose(code, reason))
    this.lose(code, reason)
  }

  terminate(): void {
    this.close(1006)
  }

  /** The connection has ended, whether or not the other end knows. */
  lose(code = 1006, reason = ''): void {
    if (this.readyState === SocketEnd.CLOSED) return
    this.readyState = SocketEnd.CLOSED
    this.emit('close', code, Buffer.from(reason))
  }

  private receive(frame: Buffer, isBinary: boolean): void {
    if (this.readyState === SocketEnd.OPEN) this.emit('message', frame, isBinary)
  }
}
