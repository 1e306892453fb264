/** Where the counters are in a VP8 payload descriptor (RFC 7741). */
export interface Vp8Descriptor {
  startsKeyFrame: boolean
  /** Offset of the 15-bit picture id. */
  pictureIdAt?: number
  /** Offset of the index of the lowest temporal layer. */
  baseIndexAt?: number
}

export function readVp8(payload: Buffer): Vp8Descriptor {
  const descriptor: Vp8Descriptor = { startsKeyFrame: false }
  if (payload.length === 0) return descriptor
  let at = 1
  const present = payload[0]! & 0x80 ? payload[at++]! : 0
  if (present & 0x80) {
    const isLong = payload[at]! > 127
    if (isLong) descriptor.pictureIdAt = at
    at += isLong ? 2 : 1
  }
  if (present & 0x40) descriptor.baseIndexAt = at++
  if (present & 0x30) at++
  const startsFrame = (payload[0]! & 0x17) === 0x10
  descriptor.startsKeyFrame = startsFrame && (payload[at]! & 1) === 0
  return descriptor
}

const maxPayloadSize = 1100

/** Cuts one encoded frame into RTP payloads. */
export function packetizeVp8(frame: Buffer, pictureId: number): Buffer[] {
  return Array.from({ length: Math.ceil(frame.length / maxPayloadSize) }, (_, n) => {
    const descriptor = [n === 0 ? 0x90 : 0x80, 0x80, 0x80 | ((pictureId >> 8) & 0x7f), pictureId & 0xff]
    return Buffer.concat([
      Buffer.from(descriptor),
      frame.subarray(n * maxPayloadSize, (n + 1) * maxPayloadSize),
    ])
  })
}
