/** Milliseconds in which a backlog is worked off, and the longest and shortest time between two steps. */
const backlogTime = 2000
const longestDelay = 100
const shortestDelay = 8

const isFirstHalf = (text: string, index: number) => /[\uD800-\uDBFF]/.test(text.charAt(index))

/** Shows text at an even pace, however unevenly it arrives: faster while more is waiting. */
export class TypewriterQueue {
  consuming = false
  private waiting = ''
  private timer?: ReturnType<typeof setTimeout>

  constructor(private readonly onConsume: (piece: string) => void) {}

  add(text: string): void {
    this.waiting += text
  }

  start(): void {
    if (this.consuming) return
    this.consuming = true
    this.next()
  }

  /** Shows so many units, but never half of a character: that would show as "�". */
  consume(units = 1): void {
    let end = Math.min(units, this.waiting.length)
    if (end > 0 && isFirstHalf(this.waiting, end - 1)) end += end < this.waiting.length ? 1 : -1
    if (end > 0) this.onConsume(this.waiting.slice(0, end))
    this.waiting = this.waiting.slice(end)
  }

  /**
   * Two units for each delay. Timers are late on a busy machine, and cannot be as fast as a long backlog needs, so
   * then a step shows more.
   */
  next(): void {
    this.consume()
    const wanted = Math.min(longestDelay, backlogTime / this.waiting.length)
    const started = performance.now()
    this.timer = setTimeout(
      () => {
        const steps = (performance.now() - started) / wanted
        this.consume(Math.max(1, Math.round(2 * steps) - 1))
        if (this.consuming) this.next()
      },
      Math.max(shortestDelay, wanted),
    )
  }

  /** Shows the rest at once. */
  done(): void {
    this.consuming = false
    clearTimeout(this.timer)
    if (this.waiting) this.onConsume(this.waiting)
    this.waiting = ''
  }
}
