import { execFile, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'

/** espeak-ng's samples: 22,050 a second, of two bytes. */
const bytesPerMillisecond = 44.1
const headerLength = 44

/** Reads a text aloud. Chinese is read with the pinyin voice: the other one speaks the tones as digits. */
function speak(text: string): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const args = ['-v', 'cmn-latn-pinyin', '--stdin', '--stdout']
    const options = { encoding: 'buffer', maxBuffer: 1 << 28 } as const
    const espeak = execFile('espeak-ng', args, options, (error, wav) =>
      error ? reject(error) : resolve(wav.subarray(headerLength)),
    )
    espeak.stdin!.on('error', reject).end(text)
  })
}

/** One continuous MP3 of texts that come one after the other. */
export class Voice {
  readonly mp3: Readable
  private readonly encoder
  private time = 0

  constructor(sampleRate: number) {
    const input = '-v error -f s16le -ar 22050 -ac 1 -i pipe:0'
    const output = `-ar ${sampleRate} -b:a 32k -id3v2_version 0 -write_xing 0 -flush_packets 1 -f mp3 pipe:1`
    this.encoder = spawn('ffmpeg', `${input} ${output}`.split(' '), { stdio: ['pipe', 'pipe', 'inherit'] })
    this.encoder.on('error', error => console.error('Speech cannot be encoded:', error))
    this.encoder.stdin.on('error', () => {}) // it was ended early
    this.mp3 = this.encoder.stdout
  }

  /** Resolves with where the text begins and ends in the sound, in milliseconds. */
  async read(text: string): Promise<{ begin: number; end: number }> {
    const samples = await speak(text)
    const begin = this.time
    this.time += samples.length / bytesPerMillisecond
    this.encoder.stdin.write(samples)
    return { begin, end: this.time }
  }

  /** Nothing follows. `mp3` ends after the last frame. */
  finish(): void {
    this.encoder.stdin.end()
  }

  discard(): void {
    this.encoder.kill('SIGKILL')
  }
}
