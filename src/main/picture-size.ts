interface PictureSize {
  format: 'jpeg' | 'png' | 'gif' | 'webp' | 'bmp'
  width: number
  height: number
}

/** The size at which Chromium draws a picture. Throws if the file is cut off before it, or has another format. */
export function pictureSize(file: Buffer): PictureSize {
  const start = file.toString('latin1', 0, 16)
  if (start.startsWith('\xFF\xD8\xFF')) return { format: 'jpeg', ...jpegSize(file) }
  if (start.startsWith('\x89PNG') && start.endsWith('IHDR'))
    return { format: 'png', width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
  if (/^GIF8[79]a/.test(start)) return { format: 'gif', ...gifSize(file) }
  if (/^RIFF[^]{4}WEBPVP8[ LX]/.test(start)) return { format: 'webp', ...webpSize(file, start.at(-1)!) }
  if (start.startsWith('BM')) return { format: 'bmp', ...bmpSize(file) }
  throw new Error('not a JPEG, PNG, GIF, WebP or BMP')
}

function jpegSize(file: Buffer) {
  let at = 2
  for (;;) {
    // Any number of fill bytes may stand before a marker.
    at = file.indexOf(0xff, at)
    while (file[at] === 0xff) at++
    const marker = file.readUInt8(at++)
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { height: file.readUInt16BE(at + 3), width: file.readUInt16BE(at + 5) }
    const hasContent = marker > 0x01 && (marker < 0xd0 || marker > 0xd7)
    if (hasContent) at += file.readUInt16BE(at)
  }
}

/** A first frame that reaches beyond the picture enlarges it. */
function gifSize(file: Buffer) {
  const flags = file.readUInt8(10)
  let at = 13 + (flags & 0x80 ? 6 << (flags & 7) : 0)
  const isExtension = () => file.readUInt8(at) === 0x21
  while (isExtension()) {
    at += 2
    // Chromium doesn't take an empty block after these names for the extension's end, and finds other frames.
    if (/^.(NETSCAPE2\.0|ANIMEXTS1\.0)$/s.test(file.toString('latin1', at, at + 12)) && file[at + 12] === 0)
      throw new Error('a GIF with an empty animation block')
    while (file.readUInt8(at)) at += 1 + file.readUInt8(at)
    at++
  }
  if (file.readUInt8(at) !== 0x2c) throw new Error('a GIF without a frame')
  const [left, top, width, height] = [1, 3, 5, 7].map(offset => file.readUInt16LE(at + offset))
  return {
    width: Math.max(file.readUInt16LE(6), left! + width!),
    height: Math.max(file.readUInt16LE(8), top! + height!),
  }
}

function webpSize(file: Buffer, kind: string) {
  if (kind === 'X') return { width: file.readUIntLE(24, 3) + 1, height: file.readUIntLE(27, 3) + 1 }
  if (kind === ' ') return { width: file.readUInt16LE(26) & 0x3fff, height: file.readUInt16LE(28) & 0x3fff }
  const sizes = file.readUInt32LE(21)
  return { width: (sizes & 0x3fff) + 1, height: ((sizes >>> 14) & 0x3fff) + 1 }
}

/** The oldest kind has shorter numbers. Lines from the top down have a negative height. */
const bmpSize = (file: Buffer) =>
  file.readUInt32LE(14) === 12
    ? { width: file.readUInt16LE(18), height: file.readUInt16LE(20) }
    : { width: file.readInt32LE(18), height: Math.abs(file.readInt32LE(22)) }
