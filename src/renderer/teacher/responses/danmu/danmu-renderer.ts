interface Comment {
  top: number
  bottom: number
  width: number
  flight: Animation
}

/** Moves comments from right to left, each on a line of its own. All cross the stage in the same time. */
export class DanmuRenderer {
  private readonly comments = new Set<Comment>()

  /** `speed` is in pixels per second. */
  constructor(
    private readonly stage: HTMLElement,
    private currentSpeed: number,
  ) {}

  get speed(): number {
    return this.currentSpeed
  }

  set speed(speed: number) {
    for (const { flight } of this.comments)
      flight.updatePlaybackRate((flight.playbackRate * speed) / this.currentSpeed)
    this.currentSpeed = speed
  }

  /** Returns false if no line is free. An urgent comment is then shown over others. */
  emit(content: HTMLElement, isUrgent = false): boolean {
    const node = document.createElement('div')
    node.append(content)
    this.stage.append(node)
    const { offsetWidth: width, offsetHeight: height } = node
    const top = this.findLine(width, height) ?? (isUrgent ? 0 : undefined)
    if (top === undefined) {
      node.remove()
      return false
    }

    node.style.top = `${top}px`
    const { clientWidth: distance } = this.stage
    const flight = node.animate(
      { transform: [`translateX(${distance}px)`, `translateX(${-width}px)`] },
      (distance / this.speed) * 1000,
    )
    const comment = { top, bottom: top + height, width, flight }
    this.comments.add(comment)
    flight.onfinish = () => {
      node.remove()
      this.comments.delete(comment)
    }
    return true
  }

  /** The top of the highest free line. */
  private findLine(width: number, height: number): number | undefined {
    const { clientWidth, clientHeight } = this.stage
    /** The part of its way after which a comment of this width reaches the left edge. */
    const arrival = clientWidth / (clientWidth + width)
    const blocking = [...this.comments].filter(({ flight, width: ahead }) => {
      const progress = flight.effect?.getComputedTiming().progress ?? 1
      const hasEntered = progress * (clientWidth + ahead) >= ahead
      return !hasEntered || 1 - progress > arrival
    })
    return [0, ...blocking.map(({ bottom }) => bottom)]
      .filter(top => top === 0 || top + height <= clientHeight)
      .sort((a, b) => a - b)
      .find(top => blocking.every(other => other.bottom <= top || other.top >= top + height))
  }
}
