export const MessageType = { CHUNK_SIZE: 1, AUDIO: 8, VIDEO: 9, DATA: 18, COMMAND: 20 } as const

export interface Message {
  type: number
  /** In milliseconds. */
  time: number
  body: Buffer
}

/** Resolves with exactly so many bytes. */
export type Read = (size: number) => Promise<Buffer>

/** Reads a stream in pieces of the sizes asked for, and rejects at its end. */
export function readerOf(source: AsyncIterable<Buffer>): Read {
  const pieces = source[Symbol.asyncIterator]()
  let pending = Buffer.alloc(0)
  return async size => {
    while (pending.length < size) {
      const next = await pieces.next()
      if (next.done) throw new Error('the connection was closed')
      pending = Buffer.concat([pending, next.value])
    }
    const bytes = pending.subarray(0, size)
    pending = pending.subarray(size)
    return bytes
  }
}

const newChunkStream = () => ({
  type: 0,
  length: 0,
  time: 0,
  delta: 0,
  isExtended: false,
  chunks: [] as Buffer[],
  received: 0,
})

/** Joins RTMP chunks to messages. A header leaves out what is the same as in its chunk stream's last one. */
export async function* readMessages(read: Read): AsyncGenerator<Message> {
  const streams = new Map<number, ReturnType<typeof newChunkStream>>()
  let chunkSize = 128
  for (;;) {
    const first = (await read(1))[0]!
    const format = first >> 6
    let id = first & 0x3f
    if (id < 2) id = 64 + (await read(id + 1)).readUIntLE(0, id + 1)
    const stream = streams.get(id) ?? newChunkStream()
    streams.set(id, stream)

    const header = await read([11, 7, 3, 0][format]!)
    if (format < 3) {
      stream.delta = header.readUIntBE(0, 3)
      stream.isExtended = stream.delta === 0xffffff
    }
    if (format < 2) {
      stream.length = header.readUIntBE(3, 3)
      stream.type = header[6]!
    }
    if (stream.isExtended) stream.delta = (await read(4)).readUInt32BE()
    if (stream.received === 0) stream.time = (format === 0 ? 0 : stream.time) + stream.delta

    const chunk = await read(Math.min(chunkSize, stream.length - stream.received))
    stream.chunks.push(chunk)
    stream.received += chunk.length
    if (stream.received < stream.length) continue
    const body = Buffer.concat(stream.chunks.splice(0))
    stream.received = 0
    if (stream.type === MessageType.CHUNK_SIZE) chunkSize = Math.max(body.readUInt32BE(), 1)
    else yield { type: stream.type, time: stream.time, body }
  }
}

/** A message that fits into one chunk. Stream 0 is the connection's own. */
export function writeMessage(type: number, body: Buffer, stream = 0): Buffer {
  const header = Buffer.alloc(12)
  header[0] = type === MessageType.COMMAND ? 3 : 2
  header.writeUIntBE(body.length, 4, 3)
  header[7] = type
  header.writeUInt32LE(stream, 8)
  return Buffer.concat([header, body])
}
