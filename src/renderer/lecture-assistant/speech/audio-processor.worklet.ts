import { ChunkBuilder, type AudioSettings } from './audio-encoding'

// TypeScript has no types for the scope of a worklet.
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void

/** Runs on the audio thread, and turns the microphone's sound into PCM chunks. */
class AudioProcessor extends AudioWorkletProcessor {
  private readonly builder = new ChunkBuilder()

  constructor() {
    super()
    this.port.onmessage = ({ data: { op, data } }: MessageEvent<{ op: string; data?: AudioSettings }>) => {
      if (op === 'hello' && data) this.builder.settings = data
    }
  }

  process([input]: Float32Array[][]): boolean {
    const [channel] = input ?? []
    if (!channel) return true
    try {
      const data = this.builder.add(channel)
      if (data) this.port.postMessage({ op: 'buffer', data })
    } catch (error) {
      console.error('[audio-processor] exception:%s', error)
    }
    return true
  }
}

registerProcessor('audio-processor', AudioProcessor)
