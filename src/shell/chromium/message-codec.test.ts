/*
 * Sends values through `encode` and `decode` and expects them back unchanged, checks that values
 * which cannot be cloned are refused, and reads joined texts as a list.
 */
import { types } from 'node:util'
import { describe, expect, it } from 'vitest'
import { createMessageCodec } from './message-codec'

/**
 * The codec cannot recognise a proxy by itself, so Node's test is handed in; the default takes
 * nothing for a proxy.
 */
const codec = createMessageCodec(types.isProxy)
const travel = (value: unknown) => codec.decode(codec.encode(value))

describe('message codec', () => {
  const cases: [name: string, value: unknown][] = [
    ['plain data', { text: '课堂', list: [1, null, true, { deep: 'x' }] }],
    ['what JSON drops', { gone: undefined, list: [undefined, NaN, -Infinity, -0, 12n] }],
    ['dates, maps and sets', { at: new Date(5), map: new Map([[{ key: 1 }, new Set(['a'])]]) }],
    ['bytes of several kinds', [new Uint8Array([1, 2, 3]), new Float64Array([0.5]), new ArrayBuffer(2)]],
    ['a part of a buffer', new Uint8Array([1, 2, 3, 4]).subarray(1, 3)],
    ['data that looks like a mark', { $: 'date', v: 5, other: [{ $: undefined }] }],
    ['an error', Object.assign(new RangeError('too far'), { stack: 'where' })],
  ]
  it.each(cases)('passes on %s', (_name, value) => {
    // Strict equality also tells a missing key from an undefined one. An error comes back as a
    // plain `Error` with its former name, so only name and message are compared.
    expect(travel(value)).toStrictEqual(
      value instanceof RangeError
        ? expect.objectContaining({ name: 'RangeError', message: 'too far' })
        : value,
    )
  })

  it.each([
    ['functions', { listener: () => 1 }],
    ['reactive objects', { user: new Proxy({}, {}) }],
    ['promises', Promise.resolve()],
  ])('refuses %s, as Electron does', (_name, value) => {
    expect(() => codec.encode(value)).toThrow('An object could not be cloned.')
  })

  it('reads several messages joined into one', () => {
    // The cast holds because neither message contains binary data.
    const texts = [{ a: 1 }, { at: new Date(7) }].map(message => codec.encode(message) as string)
    expect(codec.decode(codec.join(texts))).toEqual([{ a: 1 }, { at: new Date(7) }])
  })
})
