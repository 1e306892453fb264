/**
 * Turns structured values into JSON text, or into bytes when binary data is involved, and back
 * again. Encoding walks the value once, replaces what JSON would lose with marked objects and
 * collects binary parts in a list. Decoding parses the text and walks it in the same order, taking
 * each part's bytes as its mark turns up, so the two walks must stay in step. Only texts can be
 * joined.
 */
export interface MessageCodec {
  /** A string, or bytes if the message holds binary data. */
  encode(message: unknown): string | Uint8Array<ArrayBuffer>
  decode(data: string | ArrayBuffer | Uint8Array): unknown
  /** Several encoded texts as one; decoding it gives them as a list. */
  join(texts: string[]): string
}

/**
 * Encodes structured data between a page and the main process: JSON, with everything that JSON cannot
 * express marked by a `$`, and bytes behind the text. What Electron refuses to pass is refused here as well, so
 * that a reactive object handed over by mistake shows up on every system.
 *
 * Pages get this function as source text: it must not use anything from outside itself.
 */
export function createMessageCodec(isProxy: (value: object) => boolean = () => false): MessageCodec {
  type Marked = { $: string; v?: unknown }
  const mark = ($: string, v?: unknown): Marked => ({ $, v })
  const refuse = (): never => {
    throw new Error('An object could not be cloned.')
  }

  // Returns the very same value when nothing in it needed a mark; the callers compare by identity
  // to see whether they must copy.
  function pack(value: unknown, bytes: Uint8Array[]): unknown {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value
      case 'number':
        // JSON would write NaN and the infinities as null and -0 as 0. `String(-0)` gives "0" as
        // well, hence the separate case.
        return Number.isFinite(value) && !Object.is(value, -0)
          ? value
          : mark('number', Object.is(value, -0) ? '-0' : String(value))
      case 'undefined':
        return mark('undefined')
      case 'bigint':
        return mark('bigint', String(value))
      case 'object':
        return value === null ? null : packObject(value, bytes)
      default:
        return refuse()
    }
  }

  function packObject(value: object, bytes: Uint8Array[]): unknown {
    if (isProxy(value)) return refuse()
    if (Array.isArray(value)) {
      // Most messages are plain data and go as they are; a copy is made only where something is marked.
      let packed: unknown[] | undefined
      for (let index = 0; index < value.length; index++) {
        const item = pack(value[index], bytes)
        // For `[1, null, undefined]` the copy starts at index 2 with `[1, null]`, and the mark is
        // added behind it.
        if (item !== value[index] && !packed) packed = value.slice(0, index)
        if (packed) packed[index] = item
      }
      return packed ?? value
    }
    if (value instanceof ArrayBuffer) return packBytes('ArrayBuffer', new Uint8Array(value), bytes)
    if (ArrayBuffer.isView(value)) {
      // The tag gives the built-in name, which decoding looks up on `globalThis`. A Node `Buffer`
      // thus travels as `Uint8Array`.
      const kind = Object.prototype.toString.call(value).slice(8, -1)
      // Offset and length keep the rest of a shared buffer out: `subarray(1, 3)` of four bytes
      // sends two.
      return packBytes(kind, new Uint8Array(value.buffer, value.byteOffset, value.byteLength), bytes)
    }
    // The time is packed too, as an invalid date holds NaN.
    if (value instanceof Date) return mark('date', pack(value.getTime(), bytes))
    if (value instanceof Map) return mark('map', pack([...value], bytes))
    if (value instanceof Set) return mark('set', pack([...value], bytes))
    if (value instanceof RegExp) return mark('regexp', [value.source, value.flags])
    if (value instanceof Error) return mark('error', [value.name, value.message, value.stack ?? ''])
    // These have no enumerable keys and would otherwise arrive as empty objects.
    if (value instanceof Promise || value instanceof WeakMap || value instanceof WeakSet) return refuse()

    // Class instances are always copied, which leaves their own enumerable properties and drops
    // the prototype.
    const plain = Object.getPrototypeOf(value) === Object.prototype && !('$' in value)
    const source = value as Record<string, unknown>
    let packed: Record<string, unknown> | undefined = plain ? undefined : {}
    const keys = Object.keys(source)
    for (let index = 0; index < keys.length; index++) {
      const key = keys[index]!
      const item = pack(source[key], bytes)
      if (item !== source[key] && !packed) {
        packed = {}
        for (const earlier of keys.slice(0, index)) packed[earlier] = source[earlier]
      }
      if (packed) packed[key] = item
    }
    // An object with a `$` of its own travels as entries, so it cannot be mistaken for a mark: `{
    // $: 'date', v: 5 }` becomes `{ $: 'object', v: [['$', 'date'], ['v', 5]] }`.
    return '$' in value ? mark('object', Object.entries(packed!)) : (packed ?? value)
  }

  function packBytes(kind: string, part: Uint8Array, bytes: Uint8Array[]): Marked {
    bytes.push(part)
    // The text carries only the length; the position follows from the order of the parts.
    return mark(kind, part.byteLength)
  }

  function unpack(value: unknown, take: (length: number) => ArrayBuffer): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) {
      // Changing the list in place is fine, since it was just parsed and belongs to nobody else.
      for (let index = 0; index < value.length; index++) value[index] = unpack(value[index], take)
      return value
    }
    if (!('$' in value)) {
      const record = value as Record<string, unknown>
      for (const key of Object.keys(record)) record[key] = unpack(record[key], take)
      return record
    }
    const { $: kind, v } = value as Marked
    switch (kind) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(v)
      case 'bigint':
        return BigInt(v as string)
      case 'date':
        return new Date(unpack(v, take) as number)
      case 'map':
        return new Map(unpack(v, take) as [unknown, unknown][])
      case 'set':
        return new Set(unpack(v, take) as unknown[])
      case 'object':
        return Object.fromEntries(unpack(v, take) as [string, unknown][])
      case 'regexp':
        return new RegExp(...(v as [string, string]))
      case 'error': {
        const [name, message, stack] = v as [string, string, string]
        return Object.assign(new Error(message), { name, stack })
      }
      case 'ArrayBuffer':
        return take(v as number)
      default: {
        const View = (globalThis as unknown as Record<string, new (buffer: ArrayBuffer) => unknown>)[kind]!
        return new View(take(v as number))
      }
    }
  }

  return {
    encode(message) {
      const bytes: Uint8Array[] = []
      const text = JSON.stringify(pack(message, bytes))
      if (bytes.length === 0) return text
      // Layout: the text's length, the text, then the binary parts in order of reference.
      const encoded = new TextEncoder().encode(text)
      // The 4 is the length field. With 20 bytes of text and a part of 3, the whole is 27 bytes
      // and the part starts at 24.
      const size = bytes.reduce((sum, part) => sum + part.byteLength, 4 + encoded.byteLength)
      const whole = new Uint8Array(size)
      new DataView(whole.buffer).setUint32(0, encoded.byteLength)
      let at = 4
      for (const part of [encoded, ...bytes]) {
        whole.set(part, at)
        at += part.byteLength
      }
      return whole
    },

    decode(data) {
      if (typeof data === 'string') {
        const message: unknown = JSON.parse(data)
        // Without this key there is no mark, and the walk is skipped. A text has no binary parts,
        // so a mark that asks for bytes is refused.
        return data.includes('"$":') ? unpack(message, () => refuse()) : message
      }
      const whole = data instanceof Uint8Array ? data : new Uint8Array(data)
      // The data may be a view into a larger buffer, so its offset counts.
      const length = new DataView(whole.buffer, whole.byteOffset).getUint32(0)
      let at = 4 + length
      return unpack(JSON.parse(new TextDecoder().decode(whole.subarray(4, at))), size => {
        // Each part gets a buffer of its own, because a `Float64Array` cannot start at an offset
        // that is not a multiple of 8.
        const part = new Uint8Array(size)
        // The start is read before `at` moves on to the end of this part, where the next one
        // begins.
        part.set(whole.subarray(at, (at += size)))
        return part.buffer
      })
    },

    join: texts => `[${texts.join(',')}]`,
  }
}
