// What students play: a push in three definitions, each as FLV and as HLS. ffmpeg runs only for those in use.
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pipeline, type Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Push } from './push'

/** The picture's size by definition, lowest first. The highest is the push itself. */
const sizes = { SMOOTH: '480:270', STANDARD: '800:450', HIGH: undefined }
export type Quality = keyof typeof sizes
export const qualities = Object.keys(sizes) as Quality[]

/**
 * `-analyzeduration` counts in microseconds, so ffmpeg studies about 0.2 s of the push before it
 * starts to put out anything.
 */
const input = '-v error -analyzeduration 200000 -fpsprobesize 0 -threads 1 -f flv -i pipe:0'

/**
 * Copies the push unchanged for HIGH, and for sound alone at any quality. Otherwise only the
 * picture is encoded again, with a key frame at least every 15 frames so that HLS can cut short
 * segments.
 */
function codecs(push: Push, quality: Quality): string {
  const size = push.hasVideo && sizes[quality]
  if (!size) return '-c copy'
  // The picture is fitted into the size, not stretched: 640x480 becomes 360x270 for SMOOTH. Both
  // sides are kept even, which libx264 needs for the usual 4:2:0 colour.
  const scale = `scale=${size}:force_original_aspect_ratio=decrease:force_divisible_by=2:flags=fast_bilinear`
  return `-vf ${scale} -fps_mode passthrough -c:v libx264 -preset ultrafast -tune zerolatency -threads 1 -g 15 -c:a copy`
}

/** It ends by itself when the push ends. */
function startFfmpeg(push: Push, quality: Quality, output: string, cwd?: string) {
  // Every space separates two arguments, so no option may contain one. The HLS folder is passed as
  // `cwd` and is free of this.
  const args = `${input} ${codecs(push, quality)} ${output}`.split(' ')
  const ffmpeg = spawn('ffmpeg', args, { cwd, stdio: ['pipe', 'pipe', 'ignore'] })
  ffmpeg.on('error', error => console.error('A live stream cannot be converted:', error))
  // A killed ffmpeg breaks the pipe. `pipeline` then destroys the viewer, which takes itself off
  // the push, and the empty callback swallows the error.
  pipeline(push.watch(), ffmpeg.stdin, () => {})
  return ffmpeg
}

export function flvStream(push: Push, quality: Quality): Readable {
  if (!push.hasVideo || !sizes[quality]) return push.watch()
  const ffmpeg = startFfmpeg(push, quality, '-flush_packets 1 -flvflags no_duration_filesize -f flv pipe:1')
  // Each FLV viewer has a process of their own. When its output closes it is killed, or it would
  // go on until the push ends.
  return ffmpeg.stdout.once('close', () => ffmpeg.kill('SIGKILL'))
}

export const playlist = 'index.m3u8'
/**
 * `temp_file` gives a file its final name only when it is complete, so a reader never gets half a
 * segment.
 */
const hlsOutput = `-f hls -hls_time 0.9 -hls_list_size 6 -hls_start_number_source epoch -hls_flags delete_segments+independent_segments+temp_file ${playlist}`
/**
 * Viewers of the same push and quality share one folder. A reconnected publisher is a new `Push`
 * and so starts new ones.
 */
const hlsFolders = new WeakMap<Push, Partial<Record<Quality, string>>>()

function startHls(push: Push, quality: Quality): string {
  const folder = mkdtempSync(join(tmpdir(), 'lumora-hls-'))
  const remove = () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  const ffmpeg = startFfmpeg(push, quality, hlsOutput, folder).once('close', remove)
  push.ended.addEventListener('abort', () => ffmpeg.kill('SIGKILL'))
  return folder
}

/** The playlist or a segment. The first request waits until there is a playlist. */
export async function hlsFile(push: Push, quality: Quality, name: string): Promise<Buffer | undefined> {
  // The name comes from the request and becomes part of a path. `index.m3u8` and `index17.ts`
  // pass, anything with a slash does not.
  if (!/^index(\.m3u8|\d+\.ts)$/.test(name)) return undefined
  const folders = hlsFolders.get(push) ?? {}
  hlsFolders.set(push, folders)
  // Nothing is awaited between looking up and storing the folder, so simultaneous first requests
  // start one ffmpeg, not several.
  const folder = (folders[quality] ??= startHls(push, quality))
  // The folder is removed when ffmpeg closes, which also ends this wait if no playlist was ever
  // written.
  while (existsSync(folder) && !existsSync(join(folder, playlist))) await sleep(100)
  return readFile(join(folder, name)).catch(() => undefined)
}
