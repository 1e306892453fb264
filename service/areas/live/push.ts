import { PassThrough, type Readable } from 'node:stream'
import { MessageType, type Message } from '../../rtmp/chunks'
import { flvAudioHeader, flvHeader, flvTag } from '../../rtmp/flv'
import type { Sink } from '../../rtmp/receiver'

/** A viewer that falls further behind is dropped. */
const maxBacklog = 16 * 1024 * 1024

const isSequenceHeader = ({ body }: Message) => body[1] === 0
const isKeyFrame = ({ type, body }: Message) => type === MessageType.VIDEO && body[0]! >> 4 === 1

/** One connection of a publisher, handed on to any number of viewers as FLV. */
export class Push implements Sink {
  /** The metadata and the codecs' configurations, by tag type. */
  private readonly headers = new Map<number, Message>()
  private sinceKeyFrame: Buffer[] = []
  private readonly viewers = new Set<PassThrough>()
  private readonly lifetime = new AbortController()
  readonly ended = this.lifetime.signal
  frames = 0
  /** The latest time stamps in milliseconds. */
  readonly times = { audio: 0, video: 0 }

  get hasVideo(): boolean {
    return this.headers.has(MessageType.VIDEO)
  }

  /** The headers have arrived, so it is known whether there is a picture. */
  get isPlayable(): boolean {
    return this.frames > 0 || this.times.audio > 0
  }

  write(message: Message): void {
    const tag = flvTag(message)
    if (message.type === MessageType.DATA || isSequenceHeader(message)) {
      this.headers.set(message.type, message)
      if (message.type === MessageType.VIDEO) this.sinceKeyFrame = []
    } else {
      if (isKeyFrame(message) || !this.hasVideo) this.sinceKeyFrame = []
      this.sinceKeyFrame.push(tag)
      if (message.type === MessageType.VIDEO) this.frames++
      this.times[message.type === MessageType.VIDEO ? 'video' : 'audio'] = message.time
    }
    for (const viewer of this.viewers) {
      if (viewer.writableLength > maxBacklog) viewer.destroy()
      else viewer.write(tag)
    }
  }

  end(): void {
    for (const viewer of this.viewers) viewer.end()
    this.viewers.clear()
    this.lifetime.abort()
  }

  /** The stream from the last key frame on. It ends with the push. */
  watch(): Readable {
    const viewer = new PassThrough()
    const headers = [...this.headers.values()].map(flvTag)
    viewer.write(
      Buffer.concat([this.hasVideo ? flvHeader : flvAudioHeader, ...headers, ...this.sinceKeyFrame]),
    )
    this.viewers.add(viewer)
    return viewer.once('close', () => this.viewers.delete(viewer))
  }
}
