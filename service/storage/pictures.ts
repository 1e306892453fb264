import { spawn } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { badRequest } from '../core/errors'
import type { StoredObject } from './storage'

/**
 * ffmpeg's formats for each type. The input format is fixed: with probing, a playlist disguised as a picture
 * could make ffmpeg read other files.
 */
const formats: Record<string, { reader: string; writer: string; type: string }> = {
  'image/jpeg': { reader: 'jpeg_pipe', writer: 'mjpeg', type: 'image/jpeg' },
  'image/png': { reader: 'png_pipe', writer: 'png', type: 'image/png' },
  'image/webp': { reader: 'webp_pipe', writer: 'png', type: 'image/png' },
  'image/bmp': { reader: 'bmp_pipe', writer: 'png', type: 'image/png' },
}

const atOnce = 2
let running = 0
const queue: (() => void)[] = []

/** More would take all memory. */
const maxPixels = 150_000_000

/** Scales a picture down, with limited concurrency. Returns undefined if ffmpeg is missing, and for other types. */
export async function resizePicture(
  original: StoredObject,
  file: string,
  width: number,
): Promise<StoredObject | undefined> {
  const format = formats[original.type]
  if (original.type === 'image/svg+xml') throw badRequest('unsupported format')
  if (!format) return undefined
  if (running >= atOnce) await new Promise<void>(resolve => queue.push(resolve))
  running++
  const exitCode = await new Promise<number | null>(resolve => {
    const read = ['-f', format.reader, '-max_pixels', String(maxPixels), '-i', original.file]
    const write = ['-vf', `scale='min(${width},iw)':-1`, '-frames:v', '1', '-q:v', '3']
    const container = ['-c:v', format.writer, '-f', 'image2pipe', file]
    const child = spawn('ffmpeg', ['-v', 'error', '-y', ...read, ...write, ...container], {
      stdio: 'ignore',
      timeout: 20_000,
    })
    child.on('error', () => resolve(null))
    child.on('close', resolve)
  })
  running--
  queue.shift()?.()
  if (exitCode === null) return undefined
  if (exitCode !== 0) throw badRequest('unsupported format')
  const { size } = await stat(file)
  return { file, size, type: format.type, hash: `${original.hash}-${width}` }
}
