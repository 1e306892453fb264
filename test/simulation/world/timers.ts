import type { Clock, Event } from './clock'

type Action = (...args: never[]) => unknown

/** Whether a computer is awake. What its timers would do meanwhile comes when it wakes up. */
export class Wakefulness {
  private isAsleep = false
  private readonly late = new Map<unknown, () => void>()

  /** `key` names the timer, which comes only once, however often it was due. */
  run(key: unknown, action: () => void): void {
    if (this.isAsleep) this.late.set(key, action)
    else action()
  }

  sleep(): void {
    this.isAsleep = true
  }

  wake(): void {
    this.isAsleep = false
    const actions = [...this.late.values()]
    this.late.clear()
    for (const action of actions) action()
  }
}

/** The timers of one program, under the names of the globals. They end with it. */
export class Timers {
  private readonly running = new Map<number, Event>()
  private last = 0
  private hasEnded = false

  constructor(
    private readonly clock: Clock,
    private readonly onError: (error: unknown) => void,
    private readonly wakefulness = new Wakefulness(),
  ) {}

  readonly setTimeout = (action: Action, milliseconds = 0, ...args: unknown[]): number =>
    this.start(milliseconds, id =>
      this.wakefulness.run(action, () => {
        if (this.running.delete(id)) this.run(action, args)
      }),
    )

  readonly setInterval = (action: Action, milliseconds = 0, ...args: unknown[]): number => {
    // Without a pause the time would stand still.
    const pause = Math.max(1, milliseconds)
    const repeat = (id: number) => {
      this.running.set(
        id,
        this.clock.after(pause, () => repeat(id)),
      )
      this.wakefulness.run(repeat, () => this.running.has(id) && this.run(action, args))
    }
    return this.start(pause, repeat)
  }

  readonly clear = (id?: unknown): void => {
    const event = this.running.get(Number(id))
    if (!event) return
    event.action = undefined
    this.running.delete(Number(id))
  }

  /** `AbortSignal.timeout` with the program's own controllers. */
  readonly signals =
    (Controller = AbortController) =>
    (milliseconds: number): AbortSignal => {
      const controller = new Controller()
      const end = () => controller.abort(new DOMException('The operation timed out.', 'TimeoutError'))
      this.setTimeout(end, milliseconds)
      return controller.signal
    }

  end(): void {
    this.hasEnded = true
    for (const id of [...this.running.keys()]) this.clear(id)
  }

  private start(milliseconds: number, onTime: (id: number) => void): number {
    const id = ++this.last
    if (!this.hasEnded)
      this.running.set(
        id,
        this.clock.after(milliseconds, () => onTime(id)),
      )
    return id
  }

  private run(action: Action, args: unknown[]): void {
    try {
      ;(action as (...args: unknown[]) => unknown)(...args)
    } catch (error) {
      this.onError(error)
    }
  }
}
