import { createHash } from 'node:crypto'

/** A fixed number, or any from the first up to the second. */
export type Range = number | readonly [min: number, max: number]

/** Random numbers that repeat for the same seed. */
export class Dice {
  private rolls = 0

  constructor(private readonly seed: number) {}

  /** From 0 up to, but not including, 1. */
  random(): number {
    return createHash('sha256').update(`${this.seed} ${this.rolls++}`).digest().readUInt32BE() / 2 ** 32
  }

  between(range: Range): number {
    return typeof range === 'number' ? range : range[0] + this.random() * (range[1] - range[0])
  }

  /** True with this probability, from 0 to 1. */
  chance(probability: number): boolean {
    return this.random() < probability
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)]!
  }
}
