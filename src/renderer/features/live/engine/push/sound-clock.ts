import { sampleRate } from './flv'

/** How far the sound may drift from the picture before it is corrected, in milliseconds. */
const tolerance = 60

const duration = (samples: number) => (samples * 1000) / sampleRate

/**
 * Gives blocks of sound their place in the stream. Sound must be gapless, so it is timed by counting samples;
 * the picture is timed by the page's clock. Lost blocks and a sound card's drift would pull the two apart.
 */
export class SoundClock {
  /** The page's time minus the blocks' own. The quickest delivery tells it best. */
  private offset = Infinity
  private start?: number
  private samples = 0

  /**
   * `captured` is the block's own timestamp and `now` the stream's time, both in milliseconds. Returns where to
   * write, and how many samples of silence go before the block; undefined if the block is to be dropped.
   */
  place(captured: number, samples: number, now: number): { time: number; silence: number } | undefined {
    this.offset = Math.min(this.offset, now - duration(samples) - captured)
    const due = captured + this.offset
    this.start ??= Math.max(due, 0)
    const time = this.start + duration(this.samples)
    if (time - due > tolerance) return undefined
    const silence = due - time > tolerance ? Math.round(((due - time) * sampleRate) / 1000) : 0
    this.samples += silence + samples
    return { time, silence }
  }
}
