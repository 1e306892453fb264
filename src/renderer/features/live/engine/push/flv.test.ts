/*
 * Compares a whole key frame tag, byte by byte, with one assembled by hand.
 */
import { expect, it } from 'vitest'
import { keyFrameTag } from './flv'

it('puts every parameter set before a key frame, and counts time beyond 24 bits', () => {
  // After a change of size the encoder's description has two SPS.
  const description = Uint8Array.of(1, 66, 224, 40, 255, 0xe2, 0, 1, 0xa1, 0, 2, 0xa2, 0xa3, 1, 0, 1, 0xb1)
  const fiveHours = 0x0112a880
  const tag = Buffer.from(keyFrameTag(fiveHours, Uint8Array.of(0xcc), description)).toString('hex')
  const body = '1701000000' + '00000001a1' + '00000002a2a3' + '00000001b1' + 'cc'
  // The body has 22 bytes (0x16), and the trailer adds the 11 of the header (0x21).
  expect(tag).toBe('09' + '000016' + '12a88001' + '000000' + body + '00000021')
})
