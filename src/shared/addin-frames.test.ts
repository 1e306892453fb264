/*
 * Feeds hand-built byte chunks through `encodeFrame` and `FrameReader` to check the wire format,
 * reassembly across chunk borders and recovery from damage. A garbled frame empties the reader's
 * buffer, so the cases that expect `ping` afterwards send it as a separate chunk.
 */
import { expect, it } from 'vitest'
import { encodeFrame, FrameReader } from './addin-frames'

const frame = (message: unknown) => Buffer.from(encodeFrame(JSON.stringify(message)))
const join = (...parts: Uint8Array[]) => Buffer.concat(parts)
const title = { op: 'prestitle', title: '简谐运动' }
const ping = { op: 'xintiao' }
const fourGigabytes = Buffer.from([255, 255, 255, 255])

/** The messages that come out, with "garbled" for each garbled frame. */
function read(chunks: Uint8Array[], reader = new FrameReader()): unknown[] {
  const found: unknown[] = []
  for (const chunk of chunks) {
    reader.push(chunk)
    // Drained before the next push, because a garbled frame would otherwise take the following
    // chunk down with it.
    for (let next = reader.next(); next; next = reader.next()) {
      // Not exclusive: a garbled frame can also carry a message recovered from its first brace on,
      // which gives two entries.
      if (next.garbled) found.push('garbled')
      if (next.message) found.push(next.message)
    }
  }
  return found
}

it('counts the length in bytes, big-endian', () => {
  expect([...encodeFrame('"课"')]).toEqual([0, 0, 0, 5, 0x22, 0xe8, 0xaf, 0xbe, 0x22])
})

// Four zero bytes alone yield nothing, since `next` wants more than a header. With bytes behind
// them the empty body fails to parse, and `title` is dropped with the buffer.
it.for<[string, Uint8Array[], unknown[]]>([
  ['byte by byte', [...join(frame(title), frame(ping))].map(byte => Buffer.from([byte])), [title, ping]],
  ['two in one chunk', [join(frame(title), frame(ping))], [title, ping]],
  [
    'cut inside a character',
    [frame(title).subarray(0, -4), join(frame(title).subarray(-4), frame(ping))],
    [title, ping],
  ],
  [
    'values without an op',
    [join(frame(7), frame([]), frame({ op: '' }), frame({ op: 1 }), frame(ping))],
    [ping],
  ],
  ['a length of 0 alone', [Buffer.alloc(4)], []],
  ['a length of 0 before more', [join(Buffer.alloc(4), frame(title)), frame(ping)], ['garbled', ping]],
  ['a length of 4 GB', [join(fourGigabytes, Buffer.from('abc')), frame(ping)], ['garbled', ping]],
  ['null', [join(frame(null), frame(title)), frame(ping)], ['garbled', ping]],
  ['broken JSON', [join(encodeFrame('{"op":'), frame(title)), frame(ping)], ['garbled', ping]],
  ['stray bytes in the body', [encodeFrame(`\0x${JSON.stringify(title)}`)], ['garbled', title]],
])('reads %s', ([, chunks, expected]) => expect(read(chunks)).toEqual(expected))

it('understands the next chunk after each of 100,000 random frames, and keeps none of them', () => {
  const reader = new FrameReader()
  let seed = 1
  // A fixed seed makes each run identical. The product stays below 2^53, so the arithmetic is
  // exact.
  const random = () => (seed = (seed * 48271) % 2147483647) % 256
  let understood = 0
  for (let n = 0; n < 100_000; n++) {
    const body = Array.from({ length: 1 + (random() % 40) }, random)
    const found = read([Buffer.from([0, 0, 0, body.length, ...body]), frame(ping)], reader)
    if ((found.at(-1) as typeof ping).op === ping.op) understood++
  }
  expect(understood).toBe(100_000)
  // Equality covers the private buffer and offsets, so leftover bytes would fail here.
  expect(reader).toEqual(new FrameReader())
}, 60_000)
