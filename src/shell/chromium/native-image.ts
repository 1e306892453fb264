import type { NativeImage, Rectangle, Size } from 'electron'
import { crc32, deflateSync } from 'node:zlib'

/** Four bytes per pixel: blue, green, red and an unused one, as X has them. */
export interface Pixels extends Size {
  data: Buffer
}

/** A PNG image. */
export class ShellImage implements Partial<NativeImage> {
  constructor(private readonly png: Buffer = Buffer.alloc(0)) {}

  toDataURL(): string {
    return `data:image/png;base64,${this.png.toString('base64')}`
  }

  isEmpty(): boolean {
    return this.png.length === 0
  }

  getSize(): Size {
    // The PNG header has the size at a fixed offset.
    return this.isEmpty()
      ? { width: 0, height: 0 }
      : { width: this.png.readUInt32BE(16), height: this.png.readUInt32BE(20) }
  }
}

/** The largest size that fits and keeps the aspect ratio. */
export function fitInto({ width, height }: Size, limits: Size): Size {
  const scale = Math.min(1, limits.width / width, limits.height / height)
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** A part of a picture. */
export function cutOut(picture: Pixels, { x, y, width, height }: Rectangle): Pixels {
  const lines = Array.from({ length: height }, (_, line) => {
    const from = 4 * ((y + line) * picture.width + x)
    return picture.data.subarray(from, from + 4 * width)
  })
  return { data: Buffer.concat(lines), width, height }
}

/** Encodes screen pixels as a PNG of the given size. */
export function encodePng(pixels: Pixels, size: Size): ShellImage {
  const { width, height } = size
  const lines = Buffer.alloc((width * 3 + 1) * height)
  let to = 0
  for (let y = 0; y < height; y++) {
    to++ // each line begins with its filter: none
    const line = Math.floor((y * pixels.height) / height) * pixels.width
    for (let x = 0; x < width; x++) {
      const from = (line + Math.floor((x * pixels.width) / width)) * 4
      lines[to++] = pixels.data[from + 2]!
      lines[to++] = pixels.data[from + 1]!
      lines[to++] = pixels.data[from]!
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  header.set([8, 2], 8) // eight bits each for red, green and blue
  return new ShellImage(
    Buffer.concat([
      Buffer.from('89504e470d0a1a0a', 'hex'),
      chunk('IHDR', header),
      chunk('IDAT', deflateSync(lines, { level: 1 })),
      chunk('IEND', Buffer.alloc(0)),
    ]),
  )
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data])
  const ends = Buffer.alloc(8)
  ends.writeUInt32BE(data.length)
  ends.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([ends.subarray(0, 4), body, ends.subarray(4)])
}
