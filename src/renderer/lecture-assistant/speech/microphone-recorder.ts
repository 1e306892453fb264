import type { AudioSettings } from './audio-encoding'
import processorUrl from './audio-processor.worklet?worker&url'

export interface SoundChunk {
  /** The level, up to 100. */
  vol: number
  /** Null in silence. */
  pcm: Uint8Array<ArrayBuffer> | null
}

type ProcessorMessage = { op: string; data: { volume: number; pcm: SoundChunk['pcm'] } }

/** Captures a microphone as chunks of mono PCM, about twelve a second. */
export class MicrophoneRecorder {
  isRecording = false
  onprogress?: (chunk: SoundChunk) => void
  /** The microphone was unplugged. */
  onlost?: () => void
  private context?: AudioContext
  private stream?: MediaStream
  private source?: MediaStreamAudioSourceNode
  private processor?: AudioWorkletNode
  /** Raised whenever the microphone is released, also while it is being opened. */
  private releases = 0

  constructor(
    private readonly options: {
      sampleBits?: 8 | 16
      /** Without it, the input's. */
      sampleRate?: 11025 | 16000 | 22050 | 24000 | 44100 | 48000
    } = {},
  ) {}

  /** Opens a microphone, by default the system's. Rejects with the platform's error. */
  async start(deviceId?: string): Promise<void> {
    if (this.isRecording) return
    this.destroy()
    const context = (this.context = new AudioContext())
    await context.audioWorklet.addModule(processorUrl)
    await this.open(context, deviceId)
  }

  /** Takes another microphone. Access to them may have been refused before. */
  async changeMicrophone(deviceId = 'default'): Promise<void> {
    const { context } = this
    if (!context) return this.start(deviceId)
    this.stop()
    this.closeProcessor()
    await this.open(context, deviceId)
  }

  private async open(context: AudioContext, deviceId?: string): Promise<void> {
    const { releases } = this
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: {
        ...(deviceId && { deviceId: { exact: deviceId } }),
        echoCancellation: true,
        noiseSuppression: true,
        autoGainControl: true,
      },
    })
    if (releases !== this.releases) {
      stopTracks(stream)
      throw new Error('The microphone was released while it was being opened')
    }
    this.stream = stream
    for (const track of stream.getTracks()) {
      track.onended = () => {
        if (this.stream !== stream) return
        this.stop()
        this.onlost?.()
      }
    }
    this.source = context.createMediaStreamSource(stream)
    this.processor = this.createProcessor(context)
    this.source.connect(this.processor).connect(context.destination)
    // It stops when its loudspeaker is unplugged, for example a projector's.
    context.resume().catch(() => {})
    this.isRecording = true
  }

  private createProcessor(context: AudioContext): AudioWorkletNode {
    const { sampleBits = 16, sampleRate = context.sampleRate } = this.options
    const processor = new AudioWorkletNode(context, 'audio-processor')
    processor.port.onmessage = ({ data: { op, data } }: MessageEvent<ProcessorMessage>) => {
      if (op === 'buffer' && this.isRecording) this.onprogress?.({ vol: data.volume, pcm: data.pcm })
    }
    const settings: AudioSettings = {
      inputSampleRate: context.sampleRate,
      inputSampleBits: 16,
      outputSampleRate: sampleRate,
      outputSampleBits: sampleBits,
      littleEdian: true,
    }
    processor.port.postMessage({ op: 'hello', data: settings })
    return processor
  }

  /** Releases the microphone. */
  stop(): void {
    this.releases++
    this.isRecording = false
    this.source?.disconnect()
    this.source = undefined
    stopTracks(this.stream)
    this.stream = undefined
  }

  destroy(): void {
    this.stop()
    this.closeProcessor()
    void this.context?.close()
    this.context = undefined
  }

  private closeProcessor(): void {
    this.processor?.disconnect()
    this.processor?.port.close()
    this.processor = undefined
  }
}

function stopTracks(stream?: MediaStream): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}
