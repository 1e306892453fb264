/** How the microphone's samples arrive, and how they leave. */
export interface AudioSettings {
  inputSampleRate: number
  inputSampleBits: number
  outputSampleRate: number
  outputSampleBits: 8 | 16
  littleEdian: boolean
}

/** Leaves samples out until the rate is right. A lower input rate is kept, and the rest is silence. */
export function compress(
  samples: Float32Array,
  { inputSampleRate, outputSampleRate }: AudioSettings,
): Float32Array {
  const ratio = inputSampleRate / outputSampleRate
  const step = Math.max(ratio, 1)
  return Float32Array.from(
    { length: Math.floor(samples.length / ratio) },
    (_, n) => samples[Math.floor(n * step)] ?? 0,
  )
}

export function encodePCM(
  samples: Float32Array,
  { outputSampleBits, littleEdian }: AudioSettings,
): Uint8Array<ArrayBuffer> {
  const bytes = outputSampleBits / 8
  const view = new DataView(new ArrayBuffer(samples.length * bytes))
  samples.forEach((sample, n) => {
    const clamped = Math.max(-1, Math.min(1, sample))
    if (bytes === 2) view.setInt16(n * 2, clamped * (clamped < 0 ? 0x8000 : 0x7fff), littleEdian)
    else view.setUint8(n, clamped * (clamped < 0 ? 0x80 : 0x7f) + 0x80)
  })
  return new Uint8Array(view.buffer)
}

/** Collects blocks of samples into chunks, and follows the level, which rises at once and falls slowly. */
export class ChunkBuilder {
  settings: AudioSettings = {
    inputSampleRate: 48000,
    inputSampleBits: 16,
    outputSampleRate: 16000,
    outputSampleBits: 16,
    littleEdian: true,
  }
  private static readonly chunkLength = 4096
  private blocks: Float32Array[] = []
  private level = 0
  private framesLeft = ChunkBuilder.chunkLength

  /** Returns a chunk when enough frames have come. Silence has no `pcm`. */
  add(block: Float32Array): { volume: number; pcm: Uint8Array<ArrayBuffer> | null } | undefined {
    this.blocks.push(block.slice())
    const squares = block.reduce((sum, sample) => sum + sample * sample, 0)
    this.level = Math.max(Math.sqrt(squares / block.length), this.level * 0.8)
    this.framesLeft -= block.length
    if (this.framesLeft >= 0) return undefined

    this.framesLeft += ChunkBuilder.chunkLength
    const samples = new Float32Array(this.blocks.reduce((length, each) => length + each.length, 0))
    let filled = 0
    for (const each of this.blocks) {
      samples.set(each, filled)
      filled += each.length
    }
    this.blocks = []
    const volume = this.level * 100
    return { volume, pcm: volume > 0 ? encodePCM(compress(samples, this.settings), this.settings) : null }
  }
}
