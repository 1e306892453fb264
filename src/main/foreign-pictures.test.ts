/*
 * Feeds fetchForeignPicture hand-made file headers and checks whether it hands the picture over or
 * rejects. Each case puts its type and bytes into the shared `reply`, from which the mocked
 * fetchOutside builds its answer. The files have no picture data, so the decision rests on format
 * and size as read from the bytes, whatever type is declared.
 */
import { expect, it, vi } from 'vitest'
import { fetchForeignPicture } from './foreign-pictures'

const reply = vi.hoisted(() => ({ type: '', content: Buffer.alloc(0) }))
vi.mock('./fetch-outside', () => ({
  fetchOutside: async () => new Response(reply.content, { headers: { 'content-type': reply.type } }),
}))

const file = (hex: string) => Buffer.from(hex.replaceAll(' ', ''), 'hex')
const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"></svg>')

/** Its beginning, which tells the size. */
function png(width: number, height: number): Buffer {
  // PNG stores both numbers with the high byte first, right after the signature and the IHDR
  // chunk's length and name.
  const size = Buffer.alloc(8)
  size.writeUInt32BE(width)
  size.writeUInt32BE(height, 4)
  return Buffer.concat([file('89504e470d0a1a0a 0000000d49484452'), size])
}

/** Its header says 10 x 10. */
const gif = (frame: string, extension = '21f904000a000000') =>
  file(`474946383961 0a000a00 800000 000000ffffff ${extension} 2c00000000${frame}`)
/**
 * The block "0301000000" holds three bytes, the loop setting, and an end mark; "00" is the end
 * mark alone.
 */
const animation = (block: string) => `21ff0b4e45545343415045322e30 ${block}`

/** The size stands behind a segment that looks like another size to whoever doesn't expect the fill byte before it. */
function jpegWithFillByte(size: string): Buffer {
  // The real size begins at 0xe809: the segment length at offset 9 is 0xe800. Whoever takes the
  // fill byte at 6 for a marker's start reads the length 0xe1e8 at offset 8 and lands at 8 +
  // 57,832 = 57,840, where a false 16 x 16 waits.
  const content = Buffer.alloc(0xe809)
  file('ffd8 ffe00002 ff ffe1e800').copy(content)
  file('ffc0001108 00100010').copy(content, 57840)
  return Buffer.concat([content, file(`ffc0001108 ${size}`)])
}

// The limit is 65,000,000 pixels: 9248 x 6936 makes 64,144,128 and passes, 22,000 x 22,000 makes
// 484,000,000. The GIF frame "e02ee02e" is 12,000 x 12,000, low byte first. The BMP's height is
// -512, which means rows from top to bottom.
it.each([
  ['an avatar', 'image/png', png(640, 640), true],
  ['a photo of a 64-megapixel phone', 'image/png', png(9248, 6936), true],
  ['one without a type of its own', 'binary/octet-stream', png(640, 640), true],
  ['one with a wrong type', 'image/svg+xml', png(640, 640), true],
  ['a GIF', 'image/gif', gif('0a000a00'), true],
  ['an animated GIF', 'image/gif', gif('0a000a00', animation('0301000000')), true],
  ['a JPEG', 'image/jpeg', jpegWithFillByte('02000200'), true],
  ['a WebP', 'image/webp', file('52494646 00010000 57454250 5650382000010000 100200 9d012a 00020002'), true],
  ['a BMP', 'image/bmp', file('424d 36000000 00000000 36000000 28000000 00020000 00feffff'), true],
  ['a small file of a huge picture', 'image/png', png(22_000, 22_000), false],
  ['a GIF whose first frame is larger than itself', 'image/gif', gif('e02ee02e'), false],
  ['a GIF whose animation block is empty', 'image/gif', gif('0a000a00', animation('00')), false],
  ['a JPEG with a false size before the real one', 'image/jpeg', jpegWithFillByte('7d007d00'), false],
  ['an icon, which can hold a larger picture', 'image/x-icon', file('000001000100 10100000 01002000'), false],
  ['an SVG', 'image/svg+xml', svg, false],
  ['an SVG that calls itself a PNG', 'image/png', svg, false],
])('%s from elsewhere', async (_name, type, content, isShown) => {
  Object.assign(reply, { type, content })
  const shown = fetchForeignPicture('https://a.example/1').then(
    () => true,
    () => false,
  )
  expect(await shown).toBe(isShown)
})
