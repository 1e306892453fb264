/** A request and its response. It is logged on arrival, so a long poll is visible while it waits. */
export interface RequestEntry {
  kind: 'request'
  n: number
  time: number
  host: string
  method: string
  path: string
  query: Record<string, string>
  headers: Record<string, string | string[] | undefined>
  /** Name of the signed-in caller, on paths that need one. */
  person?: string
  /** The record that the body held; files are not kept. */
  body?: unknown
  status?: number
  reply?: unknown
  replyHeaders?: Record<string, unknown>
  /** Milliseconds until the answer had gone out. */
  took?: number
  /** No route answers this path yet. */
  unknown?: true
}

/** A socket message: `in` came from one member, `out` went to `count` of them. */
export interface FrameEntry {
  kind: 'in' | 'out'
  n: number
  time: number
  host: string
  lessonId: string
  /** Identity ids of the sender or of the receivers (of the first few when there are many). */
  people: number[]
  count: number
  message: unknown
  /** The sender may not send this op, or its handler failed. */
  refused?: true
}

export type Entry = RequestEntry | FrameEntry
type New<E> = Omit<E, 'n' | 'time'>

const maxBytes = 24 * 1024 * 1024
const maxEntries = 20_000

/**
 * The in-memory log of all requests and socket messages, unmasked, for tests and the console. The oldest
 * entries are dropped when it grows too large.
 */
export class Journal {
  /** Each entry with about the number of bytes that it holds. */
  private readonly entries = new Map<Entry, number>()
  private bytes = 0
  private last = 0

  request(entry: New<RequestEntry>, bytes: number): RequestEntry {
    return this.add({ ...entry, n: ++this.last, time: Date.now() }, bytes)
  }

  frame(entry: New<FrameEntry>, bytes: number): FrameEntry {
    return this.add({ ...entry, n: ++this.last, time: Date.now() }, bytes)
  }

  private add<E extends Entry>(entry: E, bytes: number): E {
    this.entries.set(entry, 0)
    this.grow(entry, bytes + 200)
    return entry
  }

  /** Adds to an entry's size, and evicts the oldest entries if the log is too large. */
  grow(entry: Entry, bytes: number): void {
    const before = this.entries.get(entry)
    if (before === undefined) return
    this.entries.set(entry, before + bytes)
    this.bytes += bytes
    for (const [oldest, size] of this.entries) {
      if (this.bytes <= maxBytes && this.entries.size <= maxEntries) break
      this.entries.delete(oldest)
      this.bytes -= size
    }
  }

  /** Entries after number `since`, newest last. */
  read(since = 0): Entry[] {
    return [...this.entries.keys()].filter(entry => entry.n > since)
  }

  clear(): void {
    this.entries.clear()
    this.bytes = 0
  }
}
