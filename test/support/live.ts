// What the service's receiver gets of a live broadcast, and ffmpeg as an outside streaming tool.
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'
import type { LiveConsoleState } from '../../service/areas/live/console'

interface Service {
  address: string
}

/** Who pushes now, every live since the reset, and the students' heartbeats. */
export async function liveState({ address }: Service): Promise<LiveConsoleState> {
  return (await (await fetch(`${address}/_control/live`)).json()) as LiveConsoleState
}

const received = ({ address }: Service) => `${address}/_control/live/received.flv`

/** Returns undefined if there is no such stream or track. */
async function decode(source: string, output: string[]): Promise<Buffer | undefined> {
  const args = ['-v', 'error', '-analyzeduration', '200000', '-fpsprobesize', '0', '-i', source, ...output]
  const options = { encoding: 'buffer', maxBuffer: 1 << 25, timeout: 15_000, killSignal: 'SIGKILL' } as const
  const result = await promisify(execFile)('ffmpeg', args, options).catch(() => undefined)
  return result?.stdout
}

export interface Frame {
  width: number
  height: number
  /** Red, green and blue at a point given in fractions of the width and height. */
  color: (x: number, y: number) => number[]
}

/** The first frame of any stream or file. */
export async function frameOf(source: string): Promise<Frame | undefined> {
  const output = '-map 0:v -frames:v 1 -c:v ppm -pix_fmt rgb24 -f image2pipe -'.split(' ')
  const picture = await decode(source, output)
  const header = /^P6\s(\d+) (\d+)\s255\s/.exec(picture?.toString('latin1', 0, 30) ?? '')
  if (!picture || !header) return undefined
  const [width, height] = [Number(header[1]), Number(header[2])]
  function color(x: number, y: number): number[] {
    const start = header![0].length + 3 * (Math.round(y * (height - 1)) * width + Math.round(x * (width - 1)))
    return [...picture!.subarray(start, start + 3)]
  }
  return { width, height, color }
}

/** The latest key frame of the newest push; undefined while nobody pushes a picture. Use it with `expect.poll`. */
export const receivedFrame = (service: Service) => frameOf(received(service))

/** The strongest tone in a second of the newest push, rounded to 20 Hz; 0 for silence. Use it with `expect.poll`. */
export async function receivedTone(service: Service): Promise<number | undefined> {
  const rate = 8000
  const bytes = await decode(received(service), `-map 0:a -t 1 -ac 1 -ar ${rate} -f s16le -`.split(' '))
  if (!bytes?.length) return undefined
  const samples = Array.from({ length: bytes.length >> 1 }, (_, n) => bytes.readInt16LE(2 * n))

  // Summed over short blocks, so that a pulsed tone or a gap in it does not matter.
  const blockSize = rate / 20
  function levelAt(hertz: number): number {
    let sum = 0
    for (let start = 0; start + blockSize <= samples.length; start += blockSize) {
      let [real, imaginary] = [0, 0]
      for (let n = start; n < start + blockSize; n++) {
        real += samples[n]! * Math.cos((2 * Math.PI * hertz * n) / rate)
        imaginary += samples[n]! * Math.sin((2 * Math.PI * hertz * n) / rate)
      }
      sum += Math.hypot(real, imaginary)
    }
    return sum / samples.length
  }
  const levels = Array.from({ length: 100 }, (_, n) => levelAt(20 * (n + 1)))
  const loudest = Math.max(...levels)
  return loudest < 5 ? 0 : 20 * (levels.indexOf(loudest) + 1)
}

/** Pushes a moving pattern on a colour, 960 x 540, and a tone of 440 Hz. Returns a function that stops it. */
export function pushWithTool(
  pushUrl: string,
  { video = true, color = '0x10c010' } = {},
): () => Promise<void> {
  const picture = `color=${color}:960x540:r=15[a];testsrc2=240x136:r=15[b];[a][b]overlay=360:200`
  const args = [
    '-v error -re -f lavfi -i sine=440:r=44100',
    video && `-re -f lavfi -i ${picture} -c:v libx264 -preset ultrafast -tune zerolatency -threads 1 -g 15`,
    '-c:a aac -f flv',
  ].flatMap(part => (part ? part.split(' ') : []))
  const ffmpeg = spawn('ffmpeg', [...args, pushUrl], { stdio: 'ignore' })
  const closed = once(ffmpeg, 'close')
  return async () => {
    ffmpeg.kill('SIGKILL')
    await closed
  }
}
