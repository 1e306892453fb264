/** What a lesson's socket has still to send, on disk: a restart must not lose it. Failures are only logged. */
import { createQueue } from '@/renderer/common/queue'
import type { OutgoingOp } from '@/shared/lesson-messages'
import type { Id } from '@/shared/records/id'
import { Dexie, type EntityTable } from 'dexie'

export interface UnsentMessage {
  /** When it was made, in milliseconds, or a little later: no two have the same. */
  id: number
  op: OutgoingOp
  frame: string
}

/** A lesson that is over is not opened again. */
const maxAge = 24 * 3_600_000

const database = new Dexie('UnsentMessages', { cache: 'disabled' }) as Dexie & {
  messages: EntityTable<UnsentMessage & { owner: string }, 'id'>
}
database.version(1).stores({ messages: 'id, owner' })

const inOrder = createQueue()

/** One teacher's messages for one lesson. A colleague who uses this computer sends their own. */
export function unsentMessages(lessonId: Id, identityId: Id | undefined) {
  const owner = `${lessonId} ${identityId}`
  const own = () => database.messages.where('owner').equals(owner)
  /** Written together: a stroke is made faster than it is written. */
  let unwritten: (UnsentMessage & { owner: string })[] = []
  return {
    add(messages: UnsentMessage[]): void {
      const rows = unwritten
      rows.push(...messages.map(({ id, op, frame }) => ({ id, op, frame, owner })))
      void inOrder(async () => {
        if (rows.length > 0) await database.messages.bulkPut(rows.splice(0))
      })
    },
    clear(): void {
      unwritten = []
      void inOrder(() => own().delete())
    },
    /** Oldest first. */
    async read(): Promise<UnsentMessage[]> {
      let found: UnsentMessage[] = []
      await inOrder(async () => {
        await database.messages
          .where('id')
          .below(Date.now() - maxAge)
          .delete()
        found = await own().sortBy('id')
      })
      return found
    },
  }
}

export type UnsentMessages = ReturnType<typeof unsentMessages>
