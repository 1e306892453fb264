const script =
  'let timer; onmessage = ({ data }) => { clearInterval(timer); timer = setInterval(postMessage, data, 0) }'

/** A clock that keeps its rate while the window is minimised, where the page's own timers are throttled. */
export class Ticker {
  private readonly url = URL.createObjectURL(new Blob([script], { type: 'text/javascript' }))
  private readonly worker = new Worker(this.url)
  private interval = 0
  private lastTick = 0

  constructor(perSecond: number, onTick: () => void) {
    this.setRate(perSecond)
    this.worker.onmessage = () => {
      // Ticks pile up behind a blocked page.
      const now = performance.now()
      if (now - this.lastTick < this.interval / 4) return
      this.lastTick = now
      onTick()
    }
  }

  setRate(perSecond: number): void {
    this.interval = 1000 / perSecond
    this.worker.postMessage(this.interval)
  }

  stop(): void {
    this.worker.onmessage = null
    this.worker.terminate()
    URL.revokeObjectURL(this.url)
  }
}
