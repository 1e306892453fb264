import { encodeFrame, FrameReader, maxBodyLength, type PipeMessage } from '@/shared/addin-frames'
import type { FromAddin } from '@/shared/addin-messages'
import { EventEmitter } from 'node:events'
import { createServer, type Server, type Socket } from 'node:net'
import { listenWhenFree } from '../platform/listen'
import { preparePipe, trustsSilentPeers } from '../platform/pipe'

const invokeTimeout = 5000

interface Events {
  /** Emitted synchronously, in frame order. */
  addinmsg: [message: FromAddin]
  /** The messages that are for the AI windows. */
  'ai-addin-msg': [message: FromAddin]
  /** The last connection has closed. */
  disconnected: []
  closed: []
}

/** The server of the pipe to which the presentation add-in connects. */
export class PipeServer extends EventEmitter<Events> {
  private server: Server | undefined
  private readonly sockets = new Set<Socket>()
  /** The sockets that count as add-ins, in the order in which they connected. */
  private readonly connections = new Set<Socket>()

  constructor(private readonly path: string) {
    super()
  }

  get isConnected(): boolean {
    return this.connections.size > 0
  }

  initServer(suffix = ''): void {
    if (this.server) this.closeServer()
    try {
      preparePipe(this.path + suffix)
      this.server = createServer(socket => this.accept(socket))
      this.server.on('close', () => console.log('named pipe Server: on close'))
      listenWhenFree(this.server, { path: this.path + suffix })
    } catch (error) {
      console.error('named pipe error:', error)
    }
  }

  closeServer(): void {
    this.connections.clear()
    for (const socket of this.sockets) socket.destroy()
    this.server?.close(() => console.log('server closed.'))
    this.server = undefined
    this.emit('closed')
  }

  /** Writes JSON text to every add-in. Returns false if there is none; nothing is kept for later. */
  send(text: string): boolean {
    if (!text || !this.isConnected) return false
    const frame = encodeFrame(text)
    for (const socket of this.connections) {
      // A peer that has stopped reading must not fill our memory.
      if (socket.writableLength > maxBodyLength) socket.destroy()
      else socket.write(frame)
    }
    return true
  }

  /** Sends, and resolves with the argument of the next event of that name. */
  invoke(text: string, eventName: keyof Events): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const onEvent = (argument?: unknown) => {
        clearTimeout(timer)
        resolve(argument)
      }
      const timer = setTimeout(() => {
        this.off(eventName, onEvent)
        reject(new Error('timeout'))
      }, invokeTimeout)
      this.once(eventName, onEvent)
      this.send(text)
    })
  }

  private accept(socket: Socket): void {
    const input = { reader: new FrameReader(), isGarbled: false }
    const admit = () => console.log('client connect, count: ', this.connections.add(socket).size)
    this.sockets.add(socket)
    if (trustsSilentPeers) admit()
    else socket.once('data', admit)

    socket.on('data', chunk => {
      input.reader.push(chunk)
      this.readFrames(input)
    })
    socket.on('end', () => console.log('named pipe Server: on end'))
    socket.on('error', error => console.error('Connection client to server error: ', error.message))
    socket.on('close', () => {
      this.sockets.delete(socket)
      if (this.connections.delete(socket) && !this.isConnected) this.emit('disconnected')
    })
  }

  private readFrames(input: { reader: FrameReader; isGarbled: boolean }): void {
    const { reader } = input
    for (let frame = reader.next(); frame; frame = reader.next()) {
      if (frame.garbled) {
        // Only the first of a run, so that a flood of garbage does not fill the log.
        if (!input.isGarbled) console.error('[receive data parse] exception:%s', frame.problem)
        if (frame.message) console.log('[矫正后的数据]:', frame.message.op.slice(0, 40))
      } else if (frame.message.op === 'closeconnection' && this.connections.size > 1) {
        // Another presentation program still needs the client.
        return
      }
      input.isGarbled = frame.garbled
      if (frame.message) this.deliver(frame.message)
    }
  }

  private deliver(message: PipeMessage): void {
    try {
      this.emit('addinmsg', message as FromAddin)
    } catch (error) {
      console.error('[addinmsg] exception:%s', error)
    }
  }
}
