import { expect, it, vi } from 'vitest'
import { fetchForeignPicture } from './foreign-pictures'

const reply = vi.hoisted(() => ({ type: '', content: Buffer.alloc(0) }))
vi.mock('@/shell', () => ({
  net: { fetch: async () => new Response(reply.content, { headers: { 'content-type': reply.type } }) },
}))

/** Its beginning, which tells the size. */
function png(width: number, height: number): Buffer {
  const size = Buffer.alloc(8)
  size.writeUInt32BE(width)
  size.writeUInt32BE(height, 4)
  return Buffer.concat([Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex'), size])
}
const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"></svg>')

it.each([
  ['an avatar', 'image/png', png(640, 640), true],
  ['a photo of a 64-megapixel phone', 'image/png', png(9248, 6936), true],
  ['one without a type of its own', 'binary/octet-stream', png(640, 640), true],
  ['a small file of a huge picture', 'image/png', png(22_000, 22_000), false],
  ['an SVG', 'image/svg+xml', svg, false],
  ['an SVG that calls itself a PNG', 'image/png', svg, false],
  ['a PNG that would be read as an SVG', 'image/svg+xml', png(640, 640), false],
])('%s from elsewhere', async (_name, type, content, isShown) => {
  Object.assign(reply, { type, content })
  const shown = fetchForeignPicture('https://a.example/1').then(
    () => true,
    () => false,
  )
  expect(await shown).toBe(isShown)
})
