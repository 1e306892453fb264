/**
 * Takes RTP packets apart and puts them together. Reading expects decrypted data, because the
 * padding count is in the last byte, and the payload it returns is a view into that data. The
 * header size also tells the encryption which part of a packet stays readable. Written packets
 * have the fixed header only, without extensions.
 */
export interface RtpPacket {
  ssrc: number
  sequence: number
  timestamp: number
  marker: boolean
  /** Without padding; empty in a packet that only probes the bandwidth. */
  payload: Buffer
}

const fixedHeaderSize = 12
const oneByteExtensions = 0xbede

/**
 * The low four bits count the contributing sources, four bytes each: 2 of them move the start from
 * 12 to 20.
 */
const extensionsStart = (data: Buffer) => fixedHeaderSize + 4 * (data[0]! & 0x0f)
const hasExtensions = (data: Buffer) => (data[0]! & 0x10) !== 0

export function headerSizeOf(data: Buffer): number {
  const start = extensionsStart(data)
  return hasExtensions(data) ? start + 4 + 4 * data.readUInt16BE(start + 2) : start
}

export function readRtp(data: Buffer): RtpPacket {
  const padding = data[0]! & 0x20 ? data.at(-1)! : 0
  return {
    marker: data[1]! > 127,
    sequence: data.readUInt16BE(2),
    timestamp: data.readUInt32BE(4),
    ssrc: data.readUInt32BE(8),
    payload: data.subarray(headerSizeOf(data), data.length - padding),
  }
}

/** The value of the header extension with this id (RFC 8285). */
export function readExtension(data: Buffer, id: number | undefined): Buffer | undefined {
  if (!hasExtensions(data)) return undefined
  const start = extensionsStart(data)
  const isShort = data.readUInt16BE(start) === oneByteExtensions
  const end = headerSizeOf(data)
  for (let at = start + 4; at < end;) {
    const first = data[at++]!
    // A zero byte is padding between elements and has no length.
    if (first === 0) continue
    // The short form packs id and size less one into a byte: 0x32 is id 3 with 3 bytes.
    const size = isShort ? (first & 0x0f) + 1 : data[at++]!
    if ((isShort ? first >> 4 : first) === id) return data.subarray(at, at + size)
    at += size
  }
  return undefined
}

export function writeRtp(
  { ssrc, sequence, timestamp, marker, payload }: RtpPacket,
  payloadType: number,
): Buffer {
  // Skipping the zero fill is fine as every byte is written below.
  const data = Buffer.allocUnsafe(fixedHeaderSize + payload.length)
  data[0] = 0x80
  data[1] = (marker ? 0x80 : 0) | payloadType
  data.writeUInt16BE(sequence, 2)
  data.writeUInt32BE(timestamp, 4)
  data.writeUInt32BE(ssrc, 8)
  payload.copy(data, fixedHeaderSize)
  return data
}

/** How far `sequence` is ahead of `reference`, across the wrap-around; negative if it is behind. */
export const sequenceDistance = (sequence: number, reference: number): number =>
  ((sequence - reference) << 16) >> 16
