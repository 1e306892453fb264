// Short loops for simulated members. ffmpeg encodes each once; after that they cost almost nothing.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Encoded frames, and how many milliseconds each lasts. */
export interface Clip {
  frames: Buffer[]
  frameTime: number
}

/** None is near the pure colours that journeys give their clients' cameras. */
const backgrounds = ['0x3d7ea6', '0xb5773c', '0x7a5ea8', '0x3f9683', '0xa85a76', '0x7d8a45']

/** The tone of the nth simulated member, in hertz. */
export const toneOf = (n: number): number => 1200 + 200 * (n % 16)

const encoded = new Map<string, Promise<Buffer>>()

function encode(source: string, output: string): Promise<Buffer> {
  if (!encoded.has(source)) {
    // The encoder's threads wait for each other by spinning, which is very slow on a busy machine.
    const input = ['-v', 'error', '-f', 'lavfi', '-i', source]
    const args = [...input, '-t', '4', '-threads', '1', ...output.split(' '), 'pipe:1']
    const stdout = promisify(execFile)('ffmpeg', args, { encoding: 'buffer' }).then(result => result.stdout)
    encoded.set(source, stdout)
  }
  return encoded.get(source)!
}

/** A small test pattern that swings on a coloured background, with a key frame every half second. */
export async function videoClip(n: number): Promise<Clip> {
  const background = `color=${backgrounds[n % backgrounds.length]}:320x240:r=10`
  const source = `${background}[a];testsrc2=96x72:r=10[b];[a][b]overlay=112+40*sin(t*PI/2):84`
  const ivf = await encode(
    source,
    '-pix_fmt yuv420p -c:v libvpx -deadline realtime -cpu-used 8 -g 5 -b:v 150k -f ivf',
  )
  const frames: Buffer[] = []
  for (let at = 32; at < ivf.length;) frames.push(ivf.subarray(at + 12, (at += 12 + ivf.readUInt32LE(at))))
  return { frames, frameTime: 100 }
}

export async function audioClip(n: number): Promise<Clip> {
  const ogg = await encode(`sine=${toneOf(n)}:r=48000,volume=0.3`, '-c:a libopus -b:a 24k -f ogg')
  // At this bit rate every packet fits one segment.
  const packets: Buffer[] = []
  for (let at = 0; at < ogg.length;) {
    const sizes = ogg.subarray(at + 27, (at += 27 + ogg[at + 26]!))
    for (const size of sizes) packets.push(ogg.subarray(at, (at += size)))
  }
  // Without the two headers, and the last packet, which is padding.
  return { frames: packets.slice(2, -1), frameTime: 20 }
}
