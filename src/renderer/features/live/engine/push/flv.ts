/** Writes the FLV stream that the main process's ffmpeg reads: H.264 and 16-bit stereo PCM. */

export const sampleRate = 44_100
export const bytesPerSample = 4

const TagType = { AUDIO: 8, VIDEO: 9 }
const tagHeaderSize = 11

export function concat(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((size, part) => size + part.length, 0))
  parts.reduce((at, part) => (whole.set(part, at), at + part.length), 0)
  return whole
}

const uint24 = (value: number) => [(value >>> 16) & 255, (value >>> 8) & 255, value & 255]
const uint32 = (value: number) => Uint8Array.of(value >>> 24, ...uint24(value))

function tag(type: number, milliseconds: number, ...body: Uint8Array[]): Uint8Array {
  const size = body.reduce((sum, part) => sum + part.length, 0)
  const time = Math.round(milliseconds)
  const header = Uint8Array.of(type, ...uint24(size), ...uint24(time), time >>> 24, 0, 0, 0)
  return concat([header, ...body, uint32(size + tagHeaderSize)])
}

export const flvHeader = (hasVideo: boolean): Uint8Array =>
  Uint8Array.of(0x46, 0x4c, 0x56, 1, hasVideo ? 5 : 4, 0, 0, 0, 9, 0, 0, 0, 0)

export const soundTag = (time: number, pcm: Uint8Array) => tag(TagType.AUDIO, time, Uint8Array.of(0x3f), pcm)

export const sequenceHeaderTag = (time: number, description: Uint8Array) =>
  tag(TagType.VIDEO, time, Uint8Array.of(0x17, 0, 0, 0, 0), description)

export const deltaFrameTag = (time: number, frame: Uint8Array) =>
  tag(TagType.VIDEO, time, Uint8Array.of(0x27, 1, 0, 0, 0), frame)

/** With the parameter sets in front: an HLS segment after a change of size cannot be decoded without them. */
export const keyFrameTag = (time: number, frame: Uint8Array, description: Uint8Array) =>
  tag(TagType.VIDEO, time, Uint8Array.of(0x17, 1, 0, 0, 0), ...parameterSets(description), frame)

/** Every SPS and PPS of a decoder configuration record, each behind a 4-byte length. */
function parameterSets(description: Uint8Array): Uint8Array[] {
  const parts: Uint8Array[] = []
  let at = 5
  for (const countMask of [0x1f, 0xff]) {
    for (let count = description[at++]! & countMask; count > 0; count--) {
      const size = (description[at]! << 8) | description[at + 1]!
      parts.push(uint32(size), description.subarray(at + 2, at + 2 + size))
      at += 2 + size
    }
  }
  return parts
}
