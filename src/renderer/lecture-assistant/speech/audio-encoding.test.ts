/*
 * Checks the resampling, the PCM encoding and the chunking with numbers small enough to work out
 * by hand.
 */
import { expect, it } from 'vitest'
import { ChunkBuilder, compress, encodePCM } from './audio-encoding'

const { settings } = new ChunkBuilder()
const blocks = (count: number, builder: ChunkBuilder, value: number) =>
  Array.from({ length: count }, () => builder.add(new Float32Array(128).fill(value))).filter(Boolean)

// 48000 / 16000 takes every third sample. 44100 gives a step of 2.75625, so indexes 0, 2 and 5.
// 8000 doubles the length, and zeros fill it.
it.for([
  { from: 48000, samples: [0, 1, 2, 3, 4, 5, 6, 7, 8], expected: [0, 3, 6] },
  { from: 44100, samples: [0, 1, 2, 3, 4, 5, 6, 7, 8], expected: [0, 2, 5] },
  { from: 8000, samples: [5, 6], expected: [5, 6, 0, 0] },
])('leaves samples out from $from Hz', ({ from, samples, expected }) => {
  const result = compress(Float32Array.from(samples), { ...settings, inputSampleRate: from })
  expect([...result]).toEqual(expected)
})

it('encodes samples, also those beyond the range', () => {
  const samples = Float32Array.of(-1.5, -0.5, 0, 0.5, 1.5)
  const words = new Int16Array(encodePCM(samples, settings).buffer)
  expect([...words]).toEqual([-32768, -16384, 0, 16383, 32767])
  expect([...encodePCM(samples, { ...settings, outputSampleBits: 8 })]).toEqual([0, 64, 128, 191, 255])
})

it('makes a chunk of 33 blocks and then of 32, without sound only if there never was any', () => {
  const builder = new ChunkBuilder()
  // 32 blocks of 128 use up exactly 4096 frames, and a chunk needs one more. The 128 extra frames
  // count towards the next chunk.
  expect(blocks(33, builder, 0)).toEqual([{ volume: 0, pcm: null }])
  // 4096 samples become 1365 at a third of the rate, with 2 bytes each.
  expect(blocks(32, builder, 0.5)).toMatchObject([{ volume: 50, pcm: { length: 2730 } }])
  const [quiet] = blocks(32, builder, 0)
  // About 0.04, which is still above zero, so the silent blocks are encoded.
  expect(quiet!.volume).toBeCloseTo(50 * 0.8 ** 32)
  expect(quiet!.pcm).not.toBeNull()
})
