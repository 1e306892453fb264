import { spawn } from 'node:child_process'
import { stat } from 'node:fs/promises'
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

/** Scales a picture down, with limited concurrency. Returns undefined if ffmpeg is missing or can't read it. */
export async function resizePicture(
  original: StoredObject,
  file: string,
  width: number,
): Promise<StoredObject | undefined> {
  const format = formats[original.type]
  if (!format) return undefined
  if (running >= atOnce) await new Promise<void>(resolve => queue.push(resolve))
  running++
  const scaled = await new Promise<boolean>(resolve => {
    const read = ['-f', format.reader, '-i', original.file]
    const write = ['-vf', `scale='min(${width},iw)':-1`, '-frames:v', '1', '-q:v', '3']
    const container = ['-c:v', format.writer, '-f', 'image2pipe', file]
    const child = spawn('ffmpeg', ['-v', 'error', '-y', ...read, ...write, ...container], {
      stdio: 'ignore',
      timeout: 20_000,
    })
    child.on('error', () => resolve(false))
    child.on('close', code => resolve(code === 0))
  })
  running--
  queue.shift()?.()
  if (!scaled) return undefined
  const { size } = await stat(file)
  return { file, size, type: format.type, hash: `${original.hash}-${width}` }
}
