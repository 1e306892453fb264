/** The time and the timers of one computer, under the names of the globals. */
export interface Clock {
  now(): number
  setTimeout(action: () => void, milliseconds?: number): unknown
  clearTimeout(timer: unknown): void
  /** For what Electron does in a later turn of its event loop. */
  setImmediate(action: () => void): unknown
}
