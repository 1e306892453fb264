/** Random numbers that repeat for the same seed. */
export class Chance {
  private state: number

  constructor(seed: number) {
    this.state = seed | 0
  }

  /** From 0 up to, but not including, 1. */
  readonly random = (): number => {
    // Mulberry32.
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }

  readonly below = (limit: number): number => Math.floor(this.random() * limit)

  readonly between = (min: number, max: number): number => min + this.random() * (max - min)

  readonly bytes = (length: number): Buffer => Buffer.from(Array.from({ length }, () => this.below(256)))

  readonly uuid = (): `${string}-${string}-${string}-${string}-${string}` => {
    const hex = this.bytes(16).toString('hex')
    return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20)}`
  }

  /** A generator of its own, so that what one part draws doesn't change what another gets. */
  readonly branch = (): Chance => new Chance(this.below(2 ** 32))
}
