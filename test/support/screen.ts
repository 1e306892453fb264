/*
 * Grabs one frame of an X display with ffmpeg and makes its pixels readable. The capture takes the
 * PNG from ffmpeg's standard output, saves those same bytes if a file is named, and passes them to
 * the decoder, which also accepts a PNG from elsewhere. Both ways of reading a pixel share one
 * lookup that throws outside the picture.
 */
import { execFile } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { promisify } from 'node:util'
import { PNG } from 'pngjs'
import type { TestDisplay } from './display'
import type { Person } from './person'

/** A virtual X display with its mouse and keyboard. */
export interface Screen extends Person {
  env: TestDisplay['env']
  /** Captures the whole screen as the user sees it, and saves it as a PNG if `file` is given. */
  screenshot(file?: string): Promise<Screenshot>
}

export interface Screenshot {
  image: PNG
  pixel(x: number, y: number): [red: number, green: number, blue: number]
  /** The pixel as "#rrggbb". */
  color(x: number, y: number): string
}

export async function captureScreen({ DISPLAY }: TestDisplay['env'], file?: string): Promise<Screenshot> {
  const input = ['-f', 'x11grab', '-draw_mouse', '0', '-i', DISPLAY]
  const output = ['-frames:v', '1', '-c:v', 'png', '-compression_level', '1', '-f', 'image2pipe', '-']
  const { stdout: png } = await promisify(execFile)('ffmpeg', ['-v', 'error', ...input, ...output], {
    encoding: 'buffer',
    maxBuffer: Infinity,
  })
  if (file) {
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, png)
  }
  return readScreenshot(png)
}

export function readScreenshot(png: Buffer): Screenshot {
  const image = PNG.sync.read(png)
  function rgb(x: number, y: number): Buffer {
    if (x < 0 || y < 0 || x >= image.width || y >= image.height) throw new Error(`${x},${y} is off screen.`)
    // Four bytes per pixel, row after row: in a picture 1920 wide, (10, 2) starts at (2 * 1920 +
    // 10) * 4 = 15400. Fractions are rounded down, and the alpha byte is left out.
    const offset = (Math.floor(y) * image.width + Math.floor(x)) * 4
    return image.data.subarray(offset, offset + 3)
  }
  return {
    image,
    pixel: (x, y) => [...rgb(x, y)] as [number, number, number],
    color: (x, y) => `#${rgb(x, y).toString('hex')}`,
  }
}
