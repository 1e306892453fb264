import { randomBytes } from 'node:crypto'
import type { Socket } from 'node:net'
import { decodeAmf, encodeAmf, type AmfValue } from './amf'
import { MessageType, readerOf, readMessages, writeMessage, type Message } from './chunks'

/** Takes one push: its sound, picture and metadata as FLV tags. */
export interface Sink {
  write: (tag: Message) => void
  end: () => void
}

/** Called for each push to a channel. Returning undefined refuses it. */
export type Channel = () => Sink | undefined

const handshakeSize = 1536
const setDataFrame = encodeAmf('@setDataFrame')

/** Receives RTMP pushes on the service's own port. What becomes of them is up to each channel. */
export class RtmpReceiver {
  /** By stream name, which includes the signature. */
  private readonly channels = new Map<string, Channel>()
  private readonly sockets = new Set<Socket>()

  /** Returns the path of the channel's push address. */
  open(name: string, channel: Channel): string {
    const signed = `${name}?Signature=${randomBytes(16).toString('hex')}`
    this.channels.set(signed, channel)
    return `/live/${signed}`
  }

  /** Begins a push to a channel. Undefined if there is none of this name, or it refuses. */
  publish(name: string): Sink | undefined {
    return this.channels.get(name)?.()
  }

  /** Breaks off every push. */
  cut(): void {
    for (const socket of this.sockets) socket.destroy()
  }

  clear(): void {
    this.cut()
    this.channels.clear()
  }

  async accept(socket: Socket): Promise<void> {
    let sink: Sink | undefined
    this.sockets.add(socket)
    try {
      const read = readerOf(socket)
      const hello = await read(1 + handshakeSize)
      socket.write(Buffer.concat([Buffer.of(3), Buffer.alloc(handshakeSize), hello.subarray(1)]))
      await read(handshakeSize)

      for await (const { type, time, body } of readMessages(read)) {
        if (type === MessageType.COMMAND) sink ??= this.answer(socket, decodeAmf(body))
        else if (type === MessageType.DATA) sink?.write({ type, time, body: withoutSetDataFrame(body) })
        else if (type === MessageType.AUDIO || type === MessageType.VIDEO) sink?.write({ type, time, body })
      }
    } catch {
      // The publisher has gone, or does not speak RTMP.
    } finally {
      this.sockets.delete(socket)
      socket.destroy()
      sink?.end()
    }
  }

  /** Returns the sink once a channel has accepted the push. */
  private answer(socket: Socket, [command, transaction = 0, , name]: AmfValue[]): Sink | undefined {
    // What concerns the push belongs to its own stream. Some streaming tools wait for it there.
    const stream = command === 'publish' ? pushStream : 0
    const reply = (...values: AmfValue[]) =>
      socket.write(writeMessage(MessageType.COMMAND, Buffer.concat(values.map(encodeAmf)), stream))

    if (command === 'connect') {
      socket.write(writeMessage(MessageType.CHUNK_SIZE, Buffer.of(0, 0, 16, 0)))
      reply('_result', transaction, {}, { level: 'status', code: 'NetConnection.Connect.Success' })
    }
    if (command === 'createStream') reply('_result', transaction, null, pushStream)
    if (command !== 'publish') return undefined

    const sink = typeof name === 'string' ? this.publish(name) : undefined
    const refusal = { level: 'error', code: 'NetStream.Publish.BadName', description: 'no such channel' }
    reply('onStatus', 0, null, sink ? { level: 'status', code: 'NetStream.Publish.Start' } : refusal)
    return sink
  }
}

/** The number that `createStream` gives. */
const pushStream = 1

const withoutSetDataFrame = (body: Buffer) =>
  body.indexOf(setDataFrame) === 0 ? body.subarray(setDataFrame.length) : body
