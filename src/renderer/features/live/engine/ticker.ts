import { inlineWorker } from './inline-worker'

function tick(): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  onmessage = ({ data: interval }: MessageEvent<number>) => {
    clearTimeout(timer)
    // `setInterval` would round 66.67 ms down, and make 15.15 frames a second.
    const next = () => {
      timer = setTimeout(next, 1.5 * interval - ((performance.now() + interval / 2) % interval))
      postMessage(0)
    }
    next()
  }
}

/** A clock that keeps its rate while the window is minimised, where the page's own timers are throttled. */
export class Ticker {
  private readonly worker = inlineWorker(tick)
  private interval = 0
  private notBefore = 0

  constructor(perSecond: number, onTick: () => void) {
    this.setRate(perSecond)
    this.worker.onmessage = () => {
      const start = performance.now()
      if (start < this.notBefore) return
      onTick()
      // Ticks pile up behind a blocked page. A slow computer drops some, so that the page can still be used.
      const end = performance.now()
      this.notBefore = Math.max(start + this.interval / 4, end + (end - start) / 2)
    }
  }

  setRate(perSecond: number): void {
    this.interval = 1000 / perSecond
    this.worker.postMessage(this.interval)
  }

  stop(): void {
    this.worker.onmessage = null
    this.worker.terminate()
  }
}
