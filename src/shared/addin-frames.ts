/** The frames of the add-in's pipe: the body's length in four bytes, big-endian, then JSON text in UTF-8. */

const headerLength = 4
/** Far more than a presentation of a thousand slides needs. A longer frame counts as garbled. */
export const maxBodyLength = 16 * 1024 * 1024

export interface PipeMessage {
  op: string
  [field: string]: unknown
}

/** Errors quote no text, because a frame may hold tokens. */
export type Frame =
  | { garbled: false; message: PipeMessage }
  /** `message` is what could be recovered from behind stray bytes. */
  | { garbled: true; problem: string; message?: PipeMessage }

export function encodeFrame(text: string): Uint8Array {
  const body = new TextEncoder().encode(text)
  const frame = new Uint8Array(headerLength + body.length)
  new DataView(frame.buffer).setUint32(0, body.length)
  frame.set(body, headerLength)
  return frame
}

/** The receive buffer of one connection. */
export class FrameReader {
  private buffer = new Uint8Array(0)
  private start = 0
  private end = 0

  push(chunk: Uint8Array): void {
    if (this.end + chunk.length > this.buffer.length) {
      // Doubling keeps a large frame in small chunks from being copied over and over.
      const unread = this.unread()
      this.buffer = new Uint8Array(2 * unread.length + chunk.length)
      this.buffer.set(unread)
      this.start = 0
      this.end = unread.length
    }
    this.buffer.set(chunk, this.end)
    this.end += chunk.length
  }

  /** The next complete frame that has an `op` or is garbled. A garbled one empties the buffer. */
  next(): Frame | undefined {
    while (this.end - this.start > headerLength) {
      const length = new DataView(this.buffer.buffer).getUint32(this.start)
      const rest = this.unread().subarray(headerLength)
      if (length > maxBodyLength) return this.discard(rest, `a length of ${length} bytes`)
      if (rest.length < length) return undefined

      const body = rest.subarray(0, length)
      const value = parse(body)
      if (value === null) return this.discard(body, `${length} bytes that are not JSON`)
      this.start += headerLength + length
      if (this.start === this.end) this.clear()
      if (isMessage(value)) return { garbled: false, message: value }
    }
    return undefined
  }

  private unread(): Uint8Array {
    return this.buffer.subarray(this.start, this.end)
  }

  private clear(): void {
    this.buffer = new Uint8Array(0)
    this.start = this.end = 0
  }

  private discard(body: Uint8Array, problem: string): Frame {
    this.clear()
    const brace = body.indexOf('{'.charCodeAt(0))
    const recovered = brace < 0 ? null : parse(body.subarray(brace))
    return { garbled: true, problem, ...(isMessage(recovered) && { message: recovered }) }
  }
}

const decoder = new TextDecoder()

/** Returns null if the bytes are not JSON. */
function parse(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(decoder.decode(bytes))
  } catch {
    return null
  }
}

function isMessage(value: unknown): value is PipeMessage {
  const op = (value as Partial<PipeMessage> | null)?.op
  return typeof op === 'string' && op !== ''
}
