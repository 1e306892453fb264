import { storageAvailable } from '@/renderer/common/common-utils'
import type { Id } from '@/shared/records/id'

export interface UploadedFile {
  /** The object's name. */
  url: string
  bucketName: string
  /** In KiB. */
  fileSize: number
  title: string
  localPath: string
  slidesCount: number
  hash: string
}

/** What this area keeps in the local storage. */
interface Stored {
  /** The recording to go on with when its lesson is opened again, and when something of it has last arrived. */
  LessonRecorder: { lessonId: Id; sourceId: string; recordedAt: number }
  /** The lesson whose recording question has been settled. */
  LessonReservationRecorder: { lessonId: Id; check: true }
  LocalFiles: UploadedFile[]
}

export function readStored<Key extends keyof Stored>(key: Key): Stored[Key] | null {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') as Stored[Key] | null
  } catch {
    return null
  }
}

export function writeStored<Key extends keyof Stored>(key: Key, value: Stored[Key]): void {
  if (storageAvailable(localStorage)) localStorage.setItem(key, JSON.stringify(value))
}
