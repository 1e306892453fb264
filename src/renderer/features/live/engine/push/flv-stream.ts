import { bytesPerSample, concat, flvHeader, sampleRate, soundTag } from './flv'
import { H264Encoder, type VideoSettings } from './h264-encoder'
import { SoundClock } from './sound-clock'
import { readSound, type SoundBlock } from './sound-reader'

export interface StreamSources {
  sound: MediaStreamTrack
  hasVideo: boolean
}

export interface StreamHandlers {
  onPiece: (bytes: Uint8Array) => void
  onError: (kind: 'audio' | 'video', error: unknown) => void
}

const silence = (samples: number) => new Uint8Array(samples * bytesPerSample)
/**
 * The silence with which a stream opens, in milliseconds. ffmpeg's AAC encoder gives nothing for less, and the push
 * breaks off if the sound then comes half a second after the first picture.
 */
const lead = 50
/** The picture goes on if the sound stalls. */
const maxWaitingPictures = 4
/** More than so many seconds' worth of pictures must not wait for the line: the sound would come after them. */
const longestQueue = 2.5

/** One FLV stream, from its header on. Each ffmpeg gets a new one. */
export class FlvStream {
  private readonly origin = performance.now()
  private readonly stopSound: () => void
  private readonly encoder?: H264Encoder
  /** They go out with the next block of sound: ffmpeg would wait for that anyway, and each message costs time. */
  private readonly pictures: Uint8Array[] = []
  /** Undefined until the stream has opened. */
  private soundClock?: SoundClock
  /** The sizes of all pictures so far, and how many of them have gone out. */
  private readonly sizes: number[] = []
  sentPictures = 0

  constructor(
    { sound, hasVideo }: StreamSources,
    private readonly handlers: StreamHandlers,
  ) {
    this.stopSound = readSound(
      sound,
      block => this.writeSound(block),
      error => handlers.onError('audio', error),
    )
    if (!hasVideo) this.open(0)
    else {
      this.encoder = new H264Encoder(
        (tags, time) => {
          this.sizes.push(tags.length)
          if (this.soundClock) this.pictures.push(tags)
          else this.open(time, tags)
        },
        error => handlers.onError('video', error),
      )
    }
  }

  /** A picture is left out while too many wait for the line. */
  addPicture(picture: OffscreenCanvas, settings: VideoSettings): void {
    if (this.pictures.length > maxWaitingPictures) this.handlers.onPiece(concat(this.pictures.splice(0)))
    const waiting = this.sizes.slice(this.sentPictures).reduce((sum, size) => sum + size, 0)
    if (waiting > (longestQueue * settings.bitrate * 1000) / 8) return
    try {
      this.encoder?.encode(picture, this.now(), settings)
    } catch (error) {
      this.handlers.onError('video', error)
    }
  }

  close(): void {
    this.encoder?.close()
    this.stopSound()
  }

  private now = () => performance.now() - this.origin

  /** With both tracks at once: ffmpeg leaves out one that it does not find at the beginning. */
  private open(time: number, firstPicture?: Uint8Array): void {
    const pictures = firstPicture ? [firstPicture] : []
    const sound = soundTag(time, silence((lead * sampleRate) / 1000))
    this.handlers.onPiece(concat([flvHeader(pictures.length > 0), ...pictures, sound]))
    this.soundClock = new SoundClock(time + lead)
  }

  private writeSound({ pcm, end }: SoundBlock): void {
    const place = this.soundClock?.place(end, pcm.length / bytesPerSample, this.now())
    if (!place) return
    const sound = concat([silence(place.silence), pcm.subarray(place.skipped * bytesPerSample)])
    const tags = this.pictures.splice(0)
    if (sound.length > 0) tags.push(soundTag(place.time, sound))
    this.handlers.onPiece(concat(tags))
  }
}
