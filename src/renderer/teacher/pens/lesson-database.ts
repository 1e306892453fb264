import type { PaperImage } from '@/shared/records/board'
import type { Id } from '@/shared/records/id'
import type { CommentLines, StrokeEntry } from '@/shared/records/pens'
import { Dexie, type EntityTable } from 'dexie'

/** One pen's work on one problem. */
export interface SubjectResult {
  id: number
  uid: Id
  penSerial: string
  problemId: string
  coords: StrokeEntry[]
  updateTime: number
}

/** One comment stroke on one page of a student's work. */
export interface SubjectComment {
  id: number
  /** The student's. Pens change hands. */
  uid: Id
  penSerial: string
  problemId: string
  pageSerial: string
  lines: CommentLines
}

export interface ProblemImages {
  id: number
  problemId: string
  imagesMap: Record<string, PaperImage>
}

/**
 * The pen work on this computer. Lookups match exactly, so problem ids are always stored and asked for as text.
 * Reactive proxies cannot be stored: pass plain records.
 */
export class LessonDatabase extends Dexie {
  declare subjectResult: EntityTable<SubjectResult, 'id'>
  declare subjectComment: EntityTable<SubjectComment, 'id'>
  declare imagesDataMap: EntityTable<ProblemImages, 'id'>

  constructor() {
    // The cache serves live queries only, and would copy every log that is written.
    super('LessonDatabase', { cache: 'disabled' })
    this.version(4).stores({
      subjectResult: '++id, uid, penSerial, problemId, coords, updateTime',
      subjectComment: '++id, penSerial, problemId, pageSerial, lines',
      imagesDataMap: '++id, problemId, imagesMap',
      speechRecognitionRecord: '++id, uid, lessonId, index, sentence, updateTime',
      TTSSubtitles: '++id, replyId, subtitles, updateTime',
    })
  }
}

/** The window's one instance. It opens on first use; if that fails, every operation rejects. */
export const lessonDB = new LessonDatabase()
