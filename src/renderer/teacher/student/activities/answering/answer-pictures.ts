/**
 * The pictures of answers that were submitted before their upload had ended, by the answers' `dt`. They are on disk,
 * because a restart must not lose them. Failures are only logged.
 */
import { createQueue } from '@/renderer/common/queue'
import { Dexie, type EntityTable } from 'dexie'

interface PictureRow {
  dt: number
  file: File
}

const database = new Dexie('AnswerPictures', { cache: 'disabled' }) as Dexie & {
  pictures: EntityTable<PictureRow, 'dt'>
}
database.version(1).stores({ pictures: 'dt' })

const inOrder = createQueue()

/** Those in use. The answer and its draft get the same file, so they share its upload. */
const files = new Map<number, File>()

export const answerPictures = {
  /** Removes those older than `maxAge` as well, as their answers are gone. */
  add(dt: number, file: File, maxAge: number): void {
    files.set(dt, file)
    void inOrder(() =>
      database.pictures
        .where('dt')
        .below(dt - maxAge)
        .delete(),
    )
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
