import { Dexie, type EntityTable } from 'dexie'
import { createQueue } from './queue'
import { serviceNow } from './service-time'

const database = new Dexie('WaitingAnswers', { cache: 'disabled' }) as Dexie & {
  lists: EntityTable<{ key: string; answers: unknown[] }, 'key'>
}
database.version(1).stores({ lists: 'key' })

const inOrder = createQueue()

/**
 * Answers that the service has not taken yet, or drafts of them. Those older than `maxAge` are dropped. They are in a database:
 * after a crash, local storage has lost its last minute.
 */
export async function storedAnswers<Answer extends { dt: number }>(key: string, maxAge: number) {
  let answers: Answer[] = []
  await inOrder(async () => {
    const list = await database.lists.get(key)
    // Older versions kept them in local storage.
    answers = (list?.answers ?? JSON.parse(localStorage.getItem(key) ?? '[]')) as Answer[]
  })
  return {
    read: () => answers.filter(({ dt }) => serviceNow() - dt < maxAge),
    write(all: Answer[]): void {
      // Without the page's proxies, which a database does not take.
      answers = JSON.parse(JSON.stringify(all)) as Answer[]
      const list = { key, answers }
      void inOrder(async () => {
        await database.lists.put(list)
        localStorage.removeItem(key)
      })
    },
  }
}
