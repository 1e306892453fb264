/** One queue of events for all computers of a story. Between two of them no time passes. */
export class Clock {
  private time: number
  private readonly queue: Event[] = []
  private added = 0

  constructor(readonly start: number) {
    this.time = start
  }

  readonly now = (): number => this.time

  /** Runs an action after this many milliseconds, never a fraction too early: a program that waits for the rest would wait
   * for ever. Those of the same moment run in the order of their calls. */
  after(milliseconds: number, action: () => void): Event {
    const event: Event = {
      time: this.time + Math.max(0, Math.ceil(milliseconds) || 0),
      nth: ++this.added,
      action,
    }
    push(this.queue, event)
    return event
  }

  /** Lets the time pass, with all that happens in it. */
  async pass(milliseconds: number): Promise<void> {
    const end = this.time + milliseconds
    await settled()
    while (this.queue.length > 0 && this.queue[0]!.time <= end) {
      const { time, action } = pop(this.queue)
      if (!action) continue
      this.time = time
      action()
      await settled()
    }
    this.time = end
  }
}

export interface Event {
  readonly time: number
  readonly nth: number
  /** Without one it has been called off. */
  action?: () => void
}

/** Resolves when no program has anything left to do at this instant: all promises and streams have gone on. */
const settled = () => new Promise<void>(resolve => setImmediate(resolve))

// ── A heap: the earliest event is the first.

const isBefore = (a: Event, b: Event) => a.time < b.time || (a.time === b.time && a.nth < b.nth)

function push(heap: Event[], event: Event): void {
  let place = heap.length
  while (place > 0) {
    const parent = (place - 1) >> 1
    if (!isBefore(event, heap[parent]!)) break
    heap[place] = heap[parent]!
    place = parent
  }
  heap[place] = event
}

function pop(heap: Event[]): Event {
  const first = heap[0]!
  const event = heap.pop()!
  if (heap.length === 0) return first
  let place = 0
  for (;;) {
    let child = 2 * place + 1
    if (child >= heap.length) break
    if (child + 1 < heap.length && isBefore(heap[child + 1]!, heap[child]!)) child++
    if (!isBefore(heap[child]!, event)) break
    heap[place] = heap[child]!
    place = child
  }
  heap[place] = event
  return first
}
