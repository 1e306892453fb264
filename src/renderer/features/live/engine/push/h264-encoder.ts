import type { Dimensions } from '@/shared/live-engine'
import { concat, deltaFrameTag, keyFrameTag, sequenceHeaderTag } from './flv'

export interface VideoSettings extends Dimensions {
  framerate: number
  /** In kbit/s. */
  bitrate: number
  useHardware: boolean
  /** A viewer can join, and an HLS segment begin, after so many milliseconds. */
  keyFrameInterval: number
}

const maxQueue = 2

/** Turns pictures into FLV video tags. It follows a change of its settings without interrupting the stream. */
export class H264Encoder {
  private encoder?: VideoEncoder
  private configured?: string
  private usesHardware = false
  private hardwareHasFailed = false
  private description: Uint8Array = new Uint8Array()
  private nextKeyFrame = 0

  constructor(
    private readonly onTags: (tags: Uint8Array, time: number) => void,
    private readonly onError: (error: unknown) => void,
  ) {}

  /** `time` is the stream's, in milliseconds. A picture is skipped while the encoder is behind. */
  encode(picture: OffscreenCanvas, time: number, settings: VideoSettings): void {
    const encoder = this.configure(settings)
    if (encoder.encodeQueueSize > maxQueue) return
    const keyFrame = time >= this.nextKeyFrame
    if (keyFrame) this.nextKeyFrame = time + settings.keyFrameInterval - 500 / settings.framerate
    const frame = new VideoFrame(picture, { timestamp: Math.round(time * 1000), alpha: 'discard' })
    try {
      encoder.encode(frame, { keyFrame })
    } finally {
      frame.close()
    }
  }

  close(): void {
    if (this.encoder?.state === 'configured') this.encoder.close()
  }

  private configure(settings: VideoSettings): VideoEncoder {
    // A new size goes to the same encoder: players stall on the stream of a new one.
    const encoder = (this.encoder ??= new VideoEncoder({
      output: (chunk, metadata) => this.write(chunk, metadata?.decoderConfig?.description),
      error: error => this.fail(error),
    }))
    const key = JSON.stringify(settings)
    if (key === this.configured) return encoder
    this.configured = key
    this.nextKeyFrame = 0
    this.usesHardware = settings.useHardware && !this.hardwareHasFailed
    encoder.configure({
      // Baseline profile at level 4, which 1080p needs.
      codec: 'avc1.42e028',
      avc: { format: 'avc' },
      latencyMode: 'realtime',
      hardwareAcceleration: this.usesHardware ? 'no-preference' : 'prefer-software',
      width: settings.width,
      height: settings.height,
      framerate: settings.framerate,
      bitrate: settings.bitrate * 1000,
    })
    return encoder
  }

  private write(chunk: EncodedVideoChunk, description?: AllowSharedBufferSource): void {
    const time = chunk.timestamp / 1000
    if (description) this.description = new Uint8Array(description as ArrayBuffer)
    const frame = new Uint8Array(chunk.byteLength)
    chunk.copyTo(frame)
    const tag = chunk.type === 'key' ? keyFrameTag(time, frame, this.description) : deltaFrameTag(time, frame)
    this.onTags(description ? concat([sequenceHeaderTag(time, this.description), tag]) : tag, time)
  }

  /** A graphics driver that fails is no reason to end the live: the next picture goes to a software encoder. */
  private fail(error: unknown): void {
    this.encoder = this.configured = undefined
    if (!this.usesHardware) return this.onError(error)
    console.error('[live] the hardware encoder failed:', error)
    this.hardwareHasFailed = true
  }
}
