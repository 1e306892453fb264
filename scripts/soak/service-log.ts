import { setTimeout as sleep } from 'node:timers/promises'
import type { Entry, RequestEntry } from '../../service/core/journal'
import { isRequest, type School } from '../../test/support/school'

type Listener = (entry: Entry) => void

/** Reads the service's log while it grows, because it keeps only the newest entries. */
export class ServiceLog {
  private readonly listeners: Listener[] = []
  private last = 0
  private isOpen = true
  private reading: Promise<void>

  constructor(private readonly school: School) {
    this.reading = this.follow()
  }

  on(listener: Listener): void {
    this.listeners.push(listener)
  }

  /** Resolves once everything that the service has logged by now has been read. */
  async catchUp(): Promise<void> {
    // An entry gets its reply later, so the newest ones are read again once they are a second old.
    await sleep(1500)
    await this.read()
  }

  async close(): Promise<void> {
    this.isOpen = false
    await this.reading
  }

  private async follow(): Promise<void> {
    while (this.isOpen) {
      await this.read().catch(error => console.error('The service log could not be read:', error))
      await sleep(500)
    }
  }

  private async read(): Promise<void> {
    const settled = Date.now() - 1000
    for (const entry of await this.school.log(this.last)) {
      if (entry.time > settled) break
      if (entry.n <= this.last) continue
      this.last = entry.n
      for (const listener of this.listeners) listener(entry)
    }
  }
}

/** The client's pages and its main process, but not the phones, which are Node programs. */
export const isFromClient = (entry: Entry): entry is RequestEntry =>
  isRequest(entry) && /Mozilla|Lumora/i.test(String(entry.headers['user-agent']))
