const alphabet = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'

/** A ULID: ten characters of the time in milliseconds, then sixteen random ones. */
export function ulid(): string {
  const time = [...Date.now().toString(32).padStart(10, '0')].map(digit => parseInt(digit, 32))
  const random = crypto.getRandomValues(new Uint8Array(16))
  return [...time, ...random].map(value => alphabet[value % 32]).join('')
}
