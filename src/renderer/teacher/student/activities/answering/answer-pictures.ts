/**
 * The pictures of answers that were submitted before their upload had ended, by the answers' `dt`. They are on disk,
 * because a restart must not lose them. Failures are only logged.
 */
import { createQueue } from '@/renderer/common/queue'
import { serviceNow } from '@/renderer/common/service-time'
import { Dexie, type EntityTable } from 'dexie'
import { maxAge } from './sent-answers'

interface PictureRow {
  dt: number
  file: File
}

const database = new Dexie('AnswerPictures', { cache: 'disabled' }) as Dexie & {
  pictures: EntityTable<PictureRow, 'dt'>
}
database.version(1).stores({ pictures: 'dt' })

const inOrder = createQueue()

// The answers of older ones are gone, and the next student at this computer must not find them.
void inOrder(() =>
  database.pictures
    .where('dt')
    .below(serviceNow() - maxAge)
    .delete(),
)

/** Those in use. The answer and its draft get the same file, so they share its upload. */
const files = new Map<number, File>()

export const answerPictures = {
  add(dt: number, file: File): void {
    files.set(dt, file)
    void inOrder(() => database.pictures.put({ dt, file }))
  },
  async read(dt: number): Promise<File | undefined> {
    if (!files.has(dt)) {
      await inOrder(async () => {
        const row = await database.pictures.get(dt)
        if (row && !files.has(dt)) files.set(dt, row.file)
      })
    }
    return files.get(dt)
  },
  remove(dt: number): void {
    files.delete(dt)
    void inOrder(() => database.pictures.delete(dt))
  },
}
