import { trackReader } from '@/renderer/common/capture/track-reader'
import { bytesPerSample, concat, flvHeader, sampleRate, soundTag } from './flv'
import { H264Encoder, type VideoSettings } from './h264-encoder'
import { SoundClock } from './sound-clock'

export interface StreamSources {
  sound: MediaStreamTrack
  hasVideo: boolean
}

export interface StreamHandlers {
  onPiece: (bytes: Uint8Array) => void
  onError: (kind: 'audio' | 'video', error: unknown) => void
}

/** Blocks of sound that may wait for a busy page. */
const soundBuffer = 300
/** Sound goes out with the next picture, or after this many milliseconds. */
const longestWait = 100
/** After the computer has slept, the gap is not worth filling. */
const longestSilence = 10 * sampleRate

/** One FLV stream, from its header on. Each ffmpeg gets a new one. */
export class FlvStream {
  private readonly origin = performance.now()
  private readonly soundClock = new SoundClock()
  private readonly soundReader: ReadableStreamDefaultReader<AudioData>
  private readonly encoder?: H264Encoder
  private pending: Uint8Array[]
  private lastFlush = 0
  /** ffmpeg would push the sound alone if that came first. */
  private awaitsPicture: boolean

  constructor(
    { sound, hasVideo }: StreamSources,
    private readonly handlers: StreamHandlers,
  ) {
    this.pending = [flvHeader(hasVideo)]
    this.awaitsPicture = hasVideo
    if (hasVideo) {
      this.encoder = new H264Encoder(
        tag => this.writePicture(tag),
        error => handlers.onError('video', error),
      )
    }
    this.soundReader = trackReader<AudioData>(sound, soundBuffer)
    this.readSound().catch((error: unknown) => handlers.onError('audio', error))
  }

  addPicture(picture: OffscreenCanvas, settings: VideoSettings): void {
    try {
      this.encoder?.encode(picture, this.now(), settings)
    } catch (error) {
      this.handlers.onError('video', error)
    }
  }

  close(): void {
    this.encoder?.close()
    this.soundReader.cancel().catch(() => {})
  }

  private now = () => performance.now() - this.origin

  private writePicture(tag: Uint8Array): void {
    this.awaitsPicture = false
    this.pending.push(tag)
    this.flush()
  }

  private async readSound(): Promise<void> {
    for (;;) {
      const { value: block } = await this.soundReader.read()
      if (!block) return
      try {
        if (!this.awaitsPicture) this.writeSound(block)
      } finally {
        block.close()
      }
    }
  }

  private writeSound(block: AudioData): void {
    const place = this.soundClock.place(block.timestamp / 1000, block.numberOfFrames, this.now())
    if (!place) return
    const silence = place.silence > longestSilence ? 0 : place.silence
    const pcm = new Uint8Array((silence + block.numberOfFrames) * bytesPerSample)
    block.copyTo(pcm.subarray(silence * bytesPerSample), { planeIndex: 0, format: 's16' })
    this.pending.push(soundTag(place.time + ((place.silence - silence) * 1000) / sampleRate, pcm))
    if (this.now() - this.lastFlush > longestWait) this.flush()
  }

  private flush(): void {
    this.handlers.onPiece(concat(this.pending))
    this.pending = []
    this.lastFlush = this.now()
  }
}
