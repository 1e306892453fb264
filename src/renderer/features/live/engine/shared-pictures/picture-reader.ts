/*
 * Asks for a picture over a broadcast channel, decodes the VP8 frames that come back and hands
 * each painted canvas to `onPicture`. The request is repeated on a timer, which keeps the writer
 * encoding and tells it whether a key frame is needed. Dropping the decoder is the one way to
 * start over: the next request then asks for a key frame, and other frames are ignored until it
 * comes.
 */
import { FrameCanvas } from '../video/surface'
import { codec, heartbeatInterval, type PictureMessage } from './protocol'

export interface ReaderOptions {
  /** Nothing is asked for while this is false. */
  isWanted: () => boolean
  useGpu: boolean
  maxFps: number
  /** Without a picture: the writer has ended. */
  onPicture: (picture?: OffscreenCanvas) => void
}

const maxQueue = 5

/** Receives the moving picture that another window offers under an id. */
export class PictureReader {
  private readonly channel: BroadcastChannel
  private readonly frames = new FrameCanvas()
  private readonly heartbeat = setInterval(() => this.ask(), heartbeatInterval)
  /** Undefined until a key frame comes. */
  private decoder?: VideoDecoder
  private isPainting = false
  private isClosed = false
  private paintedTimestamp = -Infinity

  constructor(
    shmId: string,
    private readonly options: ReaderOptions,
  ) {
    this.channel = new BroadcastChannel(shmId)
    this.channel.onmessage = ({ data }: MessageEvent<PictureMessage>) => this.onMessage(data)
    this.ask()
  }

  ask(): void {
    // Posting on a closed channel throws, so a closed reader must stop here. An unwanted one gives
    // up its decoder, since the frames it misses in the meantime would break the chain that later
    // ones build on.
    if (this.isClosed || !this.options.isWanted()) return this.closeDecoder()
    this.channel.postMessage({ op: 'read', needsKeyFrame: !this.decoder } satisfies PictureMessage)
  }

  close(): void {
    this.isClosed = true
    clearInterval(this.heartbeat)
    this.channel.close()
    this.closeDecoder()
    this.frames.clear()
  }

  private onMessage(message: PictureMessage): void {
    if (message.op === 'end') {
      this.close()
      this.options.onPicture(undefined)
    } else if (message.op === 'frame') {
      // A reader that has fallen behind starts again from a key frame.
      if ((this.decoder?.decodeQueueSize ?? 0) > maxQueue) this.closeDecoder()
      if (message.type === 'key' && this.options.isWanted())
        this.decoder ??= this.openDecoder(message.colorSpace)
      // Frames before the first key frame find no decoder and are dropped.
      this.decoder?.decode(new EncodedVideoChunk(message))
    }
  }

  private openDecoder(colorSpace?: VideoColorSpaceInit): VideoDecoder {
    const decoder = new VideoDecoder({
      output: frame => void this.paint(frame),
      error: error => {
        console.error('[PictureReader] exception:%s', error)
        this.closeDecoder()
      },
    })
    const hardwareAcceleration = this.options.useGpu ? 'no-preference' : 'prefer-software'
    decoder.configure({ codec, colorSpace, optimizeForLatency: true, hardwareAcceleration })
    return decoder
  }

  private closeDecoder(): void {
    // After an error the decoder has already closed itself, and closing it twice would throw.
    if (this.decoder?.state === 'configured') this.decoder.close()
    this.decoder = undefined
  }

  private async paint(frame: VideoFrame): Promise<void> {
    // Frames are dropped only after decoding, because later ones depend on them. Timestamps are in
    // microseconds: at 30 a second the spacing is 33,333, so of frames at 0, 20,000 and 40,000 the
    // middle one is skipped. It is closed at once to release its memory.
    if (this.isPainting || frame.timestamp - this.paintedTimestamp < 1e6 / this.options.maxFps)
      return frame.close()
    this.isPainting = true
    this.paintedTimestamp = frame.timestamp
    try {
      await this.frames.paint(frame)
      if (this.frames.picture) this.options.onPicture(this.frames.picture)
    } catch (error) {
      console.error('[PictureReader] exception:%s', error)
    } finally {
      this.isPainting = false
    }
  }
}
