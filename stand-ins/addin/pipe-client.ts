import { encodeFrame, FrameReader, type PipeMessage } from '@/shared/addin-frames'
import type { FromAddin, ToAddin } from '@/shared/addin-messages'
import { EventEmitter } from 'node:events'
import { connect, type Socket } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

const retryDelay = 200
const heartbeatInterval = 10_000
const keptMessages = 5000

/** The add-in's end of the pipe. It connects whenever the client is there. */
export class PipeClient extends EventEmitter<{ open: []; close: []; message: [ToAddin] }> {
  /** What the client has sent, oldest first. */
  readonly received: PipeMessage[] = []
  private socket: Socket | undefined
  private held?: FromAddin[]
  /** False after `disconnect`. */
  isWanted = false
  private retryTimer: NodeJS.Timeout | undefined

  constructor(private readonly path: string) {
    super()
    setInterval(() => this.send({ op: 'xintiao' }), heartbeatInterval)
  }

  get isOpen(): boolean {
    return this.socket?.readyState === 'open'
  }

  connect(): void {
    this.isWanted = true
    clearTimeout(this.retryTimer)
    if (this.socket) return
    const reader = new FrameReader()
    const socket = (this.socket = connect(this.path))
    let wasOpen = false
    socket.on('connect', () => {
      wasOpen = true
      this.emit('open')
    })
    socket.on('data', chunk => {
      reader.push(chunk)
      for (let frame = reader.next(); frame?.message; frame = reader.next()) {
        if (this.received.push(frame.message) > keptMessages) this.received.shift()
        this.emit('message', frame.message as ToAddin)
      }
    })
    socket.on('error', () => {}) // "close" follows
    socket.on('close', () => {
      this.socket = undefined
      if (wasOpen) this.emit('close')
      if (this.isWanted) this.retryTimer = setTimeout(() => this.connect(), retryDelay)
    })
  }

  /** Stays away until `connect`. */
  disconnect(): void {
    this.isWanted = false
    clearTimeout(this.retryTimer)
    this.socket?.end()
  }

  /** All in one chunk. */
  send(...messages: FromAddin[]): void {
    if (this.held) this.held.push(...messages)
    else void this.write(Buffer.concat(messages.map(message => encodeFrame(JSON.stringify(message)))))
  }

  /** The add-in's own messages wait meanwhile, or they could land in the middle of a frame. */
  async writeChunks(chunks: Uint8Array[]): Promise<void> {
    const held: FromAddin[] = (this.held = [])
    for (const chunk of chunks) {
      await this.write(chunk)
      // Without a pause the client would read several chunks as one.
      await sleep(2)
    }
    this.held = undefined
    if (held.length > 0) this.send(...held)
  }

  private write(bytes: Uint8Array): Promise<void> {
    return new Promise(resolve => (this.isOpen ? this.socket!.write(bytes, () => resolve()) : resolve()))
  }
}
