// Cameras and microphones for the clients of a journey, and reading what a page shows and plays.
import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import type { Locator, Page } from 'playwright-core'
import type { PeerState } from '../../service/areas/sfu/console'
import type { RunningService } from '../../scripts/launch'

/** The tone, in hertz, that goes with each camera's background. */
export const tones = { red: 440, green: 660, blue: 880 }
export type Camera = keyof typeof tones

const backgrounds = { red: '0xe01010', green: '0x10c010', blue: '0x1010e0' }
const folder = resolve('.cache/media')

async function generate(name: string, source: string, ...options: string[]): Promise<string> {
  const file = join(folder, name)
  if (existsSync(file)) return file
  mkdirSync(folder, { recursive: true })
  // Other journeys may be making or reading the same file.
  const partial = join(folder, `${crypto.randomUUID()}-${name}`)
  await promisify(execFile)('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    source,
    '-t',
    '4',
    ...options,
    partial,
  ])
  renameSync(partial, file)
  return file
}

/**
 * Switches for a client whose camera shows a moving pattern on this colour, and whose microphone hears its tone:
 * `rig.inLesson({ args: await cameraArgs('red') })`. With `faceAt` it shows a still face at that fraction of its
 * width instead: NASA's portrait of an astronaut, which is in the public domain.
 */
export async function cameraArgs(camera: Camera, { silent = false, faceAt = 0 } = {}): Promise<string[]> {
  const subject = faceAt
    ? `movie=test/support/face.jpg,scale=384:384[b];[a][b]overlay=${640 * faceAt - 192}:-56`
    : 'testsrc2=160x120:r=10[b];[a][b]overlay=240:180'
  const picture = `color=${backgrounds[camera]}:640x480:r=10[a];${subject}`
  // Noise suppression would take a steady tone for noise.
  const sound = `aevalsrc=${silent ? 0 : 0.4}*sin(2*PI*${tones[camera]}*t)*lt(mod(t\\,0.5)\\,0.35):s=48000`
  const video = await generate(`${camera}${faceAt || ''}.y4m`, picture, '-pix_fmt', 'yuv420p')
  const audio = await generate(`${silent ? 'silence' : camera}.wav`, sound)
  return [
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-video-capture=${video}`,
    `--use-file-for-fake-audio-capture=${audio}`,
  ]
}

/** The codecs of a recording, with the width of its picture. Rejects if it is no playable file. */
export async function streamsIn(file: string): Promise<string[]> {
  const options = '-v error -show_entries stream=codec_name,width -of csv=p=0'.split(' ')
  const { stdout } = await promisify(execFile)('ffprobe', [...options, file])
  return stdout.trim().split('\n').sort()
}

/** A small copy of the picture of a video or a canvas, which is the element itself or inside it. */
const samplePicture = (view: Locator) =>
  view.evaluate(element => {
    const source = element.matches('video, canvas') ? element : element.querySelector('video, canvas')
    if (!source?.checkVisibility({ visibilityProperty: true })) return undefined
    const context = new OffscreenCanvas(40, 30).getContext('2d', { willReadFrequently: true })!
    context.drawImage(source as HTMLVideoElement, 0, 0, 40, 30)
    return [...context.getImageData(0, 0, 40, 30).data]
  })

/** The background colour of the video in a tile or view. Use it with `expect.poll`. */
export async function colourOf(view: Locator): Promise<Camera | 'other' | 'none'> {
  const pixel = (await samplePicture(view))?.slice(4 * (40 * 22 + 6)) ?? []
  const [red = 0, green = 0, blue = 0] = pixel
  if (red + green + blue < 30) return 'none'
  const strong = Object.entries({ red, green, blue }).filter(([, value]) => value > 70)
  return strong.length === 1 && strong[0]![1] > 150 ? (strong[0]![0] as Camera) : 'other'
}

/** Whether the picture changes within 300 ms. Use it with `expect.poll`. */
export async function isMoving(view: Locator): Promise<boolean> {
  const before = await samplePicture(view)
  await new Promise(resolve => setTimeout(resolve, 300))
  const after = await samplePicture(view)
  return before !== undefined && after !== undefined && String(before) !== String(after)
}

/** The tone of every voice that the page plays, ascending and rounded to 20 Hz. Use it with `expect.poll`. */
export function tonesHeard(page: Page): Promise<number[]> {
  return page.evaluate(async () => {
    const context = new AudioContext()
    const analysers = [...document.querySelectorAll<HTMLMediaElement>('audio, video')]
      .filter(({ paused, muted, volume }) => !paused && !muted && volume > 0)
      .flatMap(({ srcObject }) => (srcObject instanceof MediaStream ? srcObject.getAudioTracks() : []))
      .map(track => {
        const analyser = new AnalyserNode(context, { fftSize: 32768, smoothingTimeConstant: 0 })
        context.createMediaStreamSource(new MediaStream([track])).connect(analyser)
        return analyser
      })
    await new Promise(resolve => setTimeout(resolve, 800))
    const heard = analysers.flatMap(analyser => {
      const levels = new Float32Array(analyser.frequencyBinCount)
      analyser.getFloatFrequencyData(levels)
      const loudest = Math.max(...levels)
      const hertz = (levels.indexOf(loudest) * context.sampleRate) / analyser.fftSize
      return loudest > -85 ? [Math.round(hertz / 20) * 20] : []
    })
    await context.close()
    return heard.sort((one, other) => one - other)
  })
}

/** Starts to watch a page's captures. The result lists the kinds of those that are still in use. */
export async function watchCaptures(page: Page): Promise<() => Promise<string[]>> {
  const tracks = await page.evaluateHandle(() => {
    const opened: MediaStreamTrack[] = []
    const getUserMedia = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async constraints => {
      const stream = await getUserMedia(constraints)
      opened.push(...stream.getTracks())
      return stream
    }
    return opened
  })
  return () =>
    tracks.evaluate(all => {
      const live = all.filter(track => track.readyState === 'live')
      // The others are dropped: their handlers would keep a lesson's page in memory.
      all.splice(0, Infinity, ...live)
      return live.map(track => track.kind)
    })
}

/** Who is in the SFU's rooms, with what they send and receive. */
export async function sfuState({ address }: RunningService) {
  const reply = await fetch(`${address}/_control/sfu`)
  return (await reply.json()) as { connections: number; peers: PeerState[] }
}
