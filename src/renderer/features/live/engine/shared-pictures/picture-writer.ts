/*
 * Shrinks pictures, encodes them as VP8 and posts the chunks on a channel with a random name. Read
 * requests that arrive on the same channel set the time of the last reading and the wish for a key
 * frame, and `write` goes by both. The chunks leave later, from the encoder's own callback, so
 * `write` returns before its picture is sent.
 */
import { createSurface, resize } from '../video/surface'
import { codec, heartbeatInterval, type PictureMessage } from './protocol'

const maxWidth = 640
/**
 * Rounds to the nearest even number, at least 2: a 1000 x 333 picture shrinks to a height of
 * 213.12, which becomes 214.
 */
const even = (length: number) => Math.max(2 * Math.round(length / 2), 2)

/** Offers a moving picture to the client's other windows. */
export class PictureWriter {
  readonly shmId = `live-picture-${crypto.randomUUID()}`
  private readonly channel = new BroadcastChannel(this.shmId)
  private readonly scaled = createSurface({ width: 1, height: 1 })
  private encoder?: VideoEncoder
  private configured = ''
  /** VP8 does not carry it. */
  private colorSpace?: VideoColorSpaceInit
  private readAt = -Infinity
  private needsKeyFrame = true

  constructor() {
    this.channel.onmessage = ({ data }: MessageEvent<PictureMessage>) => {
      if (data.op !== 'read') return
      this.readAt = performance.now()
      // The wish stays until a key frame is requested from the encoder, so a second reader that
      // needs none cannot cancel it.
      this.needsKeyFrame ||= data.needsKeyFrame
    }
  }

  get isRead(): boolean {
    return performance.now() - this.readAt < 3 * heartbeatInterval
  }

  write(picture: OffscreenCanvas): void {
    if (!this.isRead) return
    const source = this.shrink(picture)
    const encoder = this.encoderFor(source)
    // A picture is skipped while the encoder lags. The wish for a key frame survives, as it is
    // cleared only after `encode`.
    if (encoder.encodeQueueSize > 1) return
    const frame = new VideoFrame(source, {
      timestamp: Math.round(performance.now() * 1000),
      alpha: 'discard',
    })
    encoder.encode(frame, { keyFrame: this.needsKeyFrame })
    // The encoder holds its own reference to the frame, so this one can be released right away.
    frame.close()
    this.needsKeyFrame = false
  }

  close(): void {
    if (this.encoder?.state === 'configured') this.encoder.close()
    // This must come before the channel closes, because posting afterwards throws.
    this.post({ op: 'end' })
    this.channel.close()
  }

  private post = (message: PictureMessage) => this.channel.postMessage(message)

  private shrink(picture: OffscreenCanvas): OffscreenCanvas {
    if (picture.width <= maxWidth) return picture
    const size = { width: maxWidth, height: even((picture.height * maxWidth) / picture.width) }
    resize(this.scaled.canvas, size)
    this.scaled.drawImage(picture, 0, 0, size.width, size.height)
    return this.scaled.canvas
  }

  private encoderFor({ width, height }: OffscreenCanvas): VideoEncoder {
    const encoder = (this.encoder ??= new VideoEncoder({
      output: (chunk, metadata) => {
        this.colorSpace = metadata?.decoderConfig?.colorSpace ?? this.colorSpace
        const data = new Uint8Array(chunk.byteLength)
        chunk.copyTo(data)
        this.post({
          op: 'frame',
          type: chunk.type,
          timestamp: chunk.timestamp,
          data,
          colorSpace: this.colorSpace,
        })
      },
      // Chromium also takes back an encoder that has been idle for long. The next picture gets a new one.
      error: error => {
        console.error('[PictureWriter] exception:%s', error)
        this.encoder = undefined
      },
    }))
    const size = `${width}x${height}`
    // A replacement encoder starts unconfigured, so it is set up even when the size is unchanged.
    // Each new setup asks for a key frame.
    if (encoder.state === 'configured' && size === this.configured) return encoder
    this.configured = size
    this.needsKeyFrame = true
    encoder.configure({ codec, width, height, framerate: 15, bitrate: 1_500_000, latencyMode: 'realtime' })
    return encoder
  }
}
