import type { LessonAllStatus, QRCodeSize } from '@/shared/constants'
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import type { Classroom, Lesson, LessonTeacher, University } from '@/shared/records/lesson'
import { setters } from '../setters'

export interface LessonState {
  /** Null outside a lesson. */
  lesson: Lesson | null
  /** What the lessons that were left last go on with when they are entered again, also after a restart. Newest first. */
  leftLessons: Pick<Lesson, 'lessonId' | 'records' | 'decks' | 'documents' | 'shows' | 'openProblems'>[]
  lessonStatus: LessonAllStatus
  lessonAllStatus: { init: 0; waiting: 1; canStartLesson: 2; lessoning: 3; exit: 4 }
  /** Lessons that this client has just created and the lesson socket has not announced, by lesson id. */
  needWakelesson: Record<string, { lessonId: Id; wakelesson: boolean }> | null
  teacher: LessonTeacher | null
  classroom: Classroom
  university: University
  /** Where a new lesson's title comes from: proposed, the open file's name, typed by the teacher. */
  lessonTitleInfo: { default: string; filename: string; title: string }
  fullscreen: boolean
  /** The lesson page shows its own material: a deck, a PDF or a cloud presentation. */
  visibleLesson: boolean
  visibleEndLesson: boolean
  /** The teacher has permanently dismissed the tip about opening courseware. */
  hasOpenedCourseware: boolean
  /** The last message for the lesson socket. The socket subscribes to the mutation, so that none is missed. */
  socketMsg: OutgoingMessage | null
  /** Size of the lesson's QR code. */
  qrcode: QRCodeSize
  visibleQR: boolean
  QRFullScreen: boolean
  /** No side panel is open beside the lesson page's main area. */
  mainIsFull: boolean
  /** The screen recording has given up. */
  hasRecordingStopped: boolean
}

export const lessonState = (): LessonState => ({
  lesson: null,
  leftLessons: [],
  lessonStatus: 0,
  lessonAllStatus: { init: 0, waiting: 1, canStartLesson: 2, lessoning: 3, exit: 4 },
  needWakelesson: null,
  teacher: null,
  classroom: {},
  university: { universityId: 0, universityName: '' },
  lessonTitleInfo: { default: '', filename: '', title: '' },
  fullscreen: false,
  visibleLesson: false,
  visibleEndLesson: false,
  hasOpenedCourseware: false,
  socketMsg: null,
  qrcode: 1,
  visibleQR: false,
  QRFullScreen: false,
  mainIsFull: true,
  hasRecordingStopped: false,
})

export const lessonMutations = {
  ...setters<LessonState>()({
    setLessonStatus: 'lessonStatus',
    setNeedWakelesson: 'needWakelesson',
    setTeacher: 'teacher',
    setClassroom: 'classroom',
    setUniversity: 'university',
    setLessonTitleInfo: 'lessonTitleInfo',
    setFullscreen: 'fullscreen',
    setVisibleLesson: 'visibleLesson',
    setVisibleEndLesson: 'visibleEndLesson',
    setHasOpenedCourseware: 'hasOpenedCourseware',
    setSocketMsg: 'socketMsg',
    setQRCode: 'qrcode',
    setVisibleQR: 'visibleQR',
    setQRFullScreen: 'QRFullScreen',
    setMainIsFull: 'mainIsFull',
    setHasRecordingStopped: 'hasRecordingStopped',
  }),
  /** The lesson's `id` is always its `lessonid`; without one it has none. */
  setLesson(state: LessonState, lesson?: Lesson | null) {
    if (!lesson) {
      state.lesson = null
      return
    }
    const { id: _, ...rest } = lesson
    const known = [state.lesson, ...state.leftLessons].find(one => sameId(one?.lessonId, lesson.lessonId))
    state.lesson = {
      ...(known?.decks && { decks: known.decks }),
      ...(known?.documents && { documents: known.documents }),
      ...rest,
      ...(known?.records && { records: { ...known.records, ...rest.records } }),
      ...(known?.shows && { shows: { ...known.shows, ...rest.shows } }),
      ...(known?.openProblems && { openProblems: { ...known.openProblems, ...rest.openProblems } }),
      ...(rest.lessonid !== undefined && { id: rest.lessonid }),
    }
  },
  /** Several windows change the lesson at the same time, so each sends only the fields that it changes. */
  changeLesson(state: LessonState, changes: Partial<Lesson>) {
    if (state.lesson) lessonMutations.setLesson(state, { ...state.lesson, ...changes })
  },
}
