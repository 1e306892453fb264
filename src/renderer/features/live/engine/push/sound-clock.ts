import { sampleRate } from './flv'

/** How far the sound may drift from the picture before it is corrected, in milliseconds. */
const tolerance = 12
/** The drift is judged over so many blocks, because a single one may be stamped late. */
const blocksPerEstimate = 12
/** A larger difference, as after lost blocks, is corrected at once. */
const jump = 150
/** A longer gap, as after the computer has slept, is not filled. */
const longestSilence = 10_000

const toTime = (samples: number) => (samples * 1000) / sampleRate
const toSamples = (time: number) => Math.round((time * sampleRate) / 1000)

export interface Placement {
  /** In the stream, in milliseconds. */
  time: number
  /** Samples of silence before the block, and samples of its beginning to leave out. */
  silence: number
  skipped: number
}

/**
 * Gives blocks of sound their place in the stream. Sound must be gapless, so it is timed by counting samples;
 * the picture is timed by the page's clock. Lost blocks and a sound card's drift would pull the two apart.
 */
export class SoundClock {
  /** The stream's time minus the blocks' own. The quickest delivery tells it best. */
  private offset = Infinity
  private lastEnd = -Infinity
  private drifts: number[] = []

  constructor(/** Where the sound written so far ends. */ private time: number) {}

  /** `end` is the block's end by its own clock, and `now` the stream's time, both in milliseconds. */
  place(end: number, samples: number, now: number): Placement {
    // Chromium may stamp the first pieces by the page's clock, and the later ones from zero.
    if (end < this.lastEnd) this.offset = Infinity
    this.lastEnd = end
    const isFirst = this.offset === Infinity
    this.offset = Math.min(this.offset, now - end)
    const due = end + this.offset - toTime(samples)
    if (due - this.time > longestSilence) this.time = due
    const { time } = this
    const gap = toSamples(this.correction(due - time, isFirst))
    const silence = Math.max(gap, 0)
    const skipped = Math.min(Math.max(-gap, 0), samples)
    this.time += toTime(silence + samples - skipped)
    return { time, silence, skipped }
  }

  private correction(drift: number, isFirst: boolean): number {
    if (isFirst || Math.abs(drift) > jump) {
      this.drifts = []
      return drift
    }
    this.drifts = [...this.drifts, drift].slice(-blocksPerEstimate)
    const least = Math.min(...this.drifts)
    const isCertain = least < 0 || this.drifts.length === blocksPerEstimate
    if (!isCertain || Math.abs(least) <= tolerance) return 0
    this.drifts = []
    return least
  }
}
