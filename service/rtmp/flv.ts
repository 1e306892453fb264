/*
 * Packs a message as an FLV tag: 11 bytes of header, the body, then the size of both.
 */
import type { Message } from './chunks'

/** Of a file with picture and sound. */
export const flvHeader = Buffer.from('464c5601050000000900000000', 'hex')

export const flvAudioHeader = Buffer.from('464c5601040000000900000000', 'hex')

export function flvTag({ type, time, body }: Message): Buffer {
  const tag = Buffer.alloc(11 + body.length + 4)
  tag[0] = type
  tag.writeUIntBE(body.length, 1, 3)
  tag.writeUIntBE(time & 0xffffff, 4, 3)
  // The high byte follows the low three: 0x01000002 becomes 00 00 02 01.
  tag[7] = time >>> 24
  body.copy(tag, 11)
  tag.writeUInt32BE(11 + body.length, 11 + body.length)
  return tag
}
