export const defaultSpeed = 180

/** Pixels per second by the setting `SpeedRatio`. */
const speeds: Record<number, number> = { 0.065: 144, 0.095: defaultSpeed, 0.115: 280 }
/** Milliseconds between two comments, by speed. */
const intervals: Record<number, number> = { 144: 200, 280: 80 }
/** About a minute's worth while all lines are taken. In a longer flood the oldest are skipped; the panel lists them. */
const maxWaiting = 250

/** Undefined for a ratio that the settings do not offer. */
export const speedOf = (ratio?: number): number | undefined => speeds[ratio ?? 0.095]

/** Lets a burst of danmu enter one at a time, each once `emit` has taken it. The timer runs only while texts wait. */
export function createDanmuQueue(emit: (text: string) => boolean, currentSpeed: () => number) {
  const texts: string[] = []
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)

  function pollingDanmuQueue(): void {
    stop()
    timer = setInterval(releaseNext, intervals[currentSpeed()] ?? 120)
  }

  function releaseNext(): void {
    if (texts[0] && emit(texts[0])) texts.shift()
    if (texts.length === 0) stop()
  }

  function add(text: string): void {
    if (texts.length === 0) pollingDanmuQueue()
    texts.push(text)
    if (texts.length > maxWaiting) texts.shift()
  }

  return { add, stop }
}
