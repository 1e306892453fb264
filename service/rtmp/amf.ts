/** As much of AMF0 as a publisher's commands need. */
export type AmfValue = number | string | null | { [name: string]: AmfValue }

function withLength(text: string): Buffer {
  const bytes = Buffer.from(`\0\0${text}`)
  bytes.writeUInt16BE(bytes.length - 2)
  return bytes
}

export function encodeAmf(value: AmfValue): Buffer {
  if (value === null) return Buffer.of(5)
  if (typeof value === 'string') return Buffer.concat([Buffer.of(2), withLength(value)])
  if (typeof value === 'number') {
    const bytes = Buffer.alloc(9)
    bytes.writeDoubleBE(value, 1)
    return bytes
  }
  const fields = Object.entries(value).flatMap(([name, field]) => [withLength(name), encodeAmf(field)])
  return Buffer.concat([Buffer.of(3), ...fields, Buffer.of(0, 0, 9)])
}

/** Reads numbers, strings and nulls up to the first value of another type. */
export function decodeAmf(bytes: Buffer): AmfValue[] {
  if (bytes[0] === 5) return [null, ...decodeAmf(bytes.subarray(1))]
  if (bytes[0] === 0) return [bytes.readDoubleBE(1), ...decodeAmf(bytes.subarray(9))]
  if (bytes[0] !== 2) return []
  const end = 3 + bytes.readUInt16BE(1)
  return [bytes.toString('utf8', 3, end), ...decodeAmf(bytes.subarray(end))]
}
