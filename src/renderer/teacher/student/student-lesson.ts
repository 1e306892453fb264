import type { LessonSession } from '@/renderer/features/lesson/lesson-session'
import type { LessonGroup, ReviewStatus } from '@/shared/endpoints/student-lesson'
import type { Id } from '@/shared/records/id'
import type { Presentation } from '@/shared/records/presentation'
import type { BoardEntry, ProblemEntry, TimelineCard } from '@/shared/records/student'
import { createEventHook, injectLocal, provideLocal, refAutoReset } from '@vueuse/core'
import { reactive, ref, shallowReactive, shallowRef, type InjectionKey } from 'vue'

/** What the student's lesson page knows besides the cards. Every map is keyed by `String(id)`. */
export function createStudentLesson({ send }: Pick<LessonSession, 'send'>, from = '') {
  const notices = createEventHook<[code: string, event?: object]>()
  const visibleDepriveTips = refAutoReset(false, 8000)
  if (from === 'teacher') visibleDepriveTips.value = true
  return {
    /** Shows the way back to a user who has just left the teacher's page. It outlives the bar, which is remounted. */
    visibleDepriveTips,
    /** The card whose page the route shows. It follows the selection once that page has loaded. */
    openCard: shallowRef<TimelineCard>(),
    presentationMap: new Map<string, Presentation>(),
    /** The presentation being taught. */
    presentationID: ref<Id>(0),
    /** The problems that were sent. The answering pages keep the student's answer in `problem.result`. */
    problemMap: reactive(new Map<string, ProblemEntry>()),
    quizMap: new Map<string, { answered: true }>(),
    groupMap: new Map<string, LessonGroup>(),
    groupReviewMap: new Map<string, ReviewStatus>(),
    /** An entry is replaced by a copy at every change. */
    boardMap: shallowReactive(new Map<string, BoardEntry>()),
    /** The teacher is broadcasting, and the status line over the video. */
    isLive: ref(false),
    liveStatusTips: ref(''),

    /** Adds a message card for an event's code, or for the service's own `event` if it sent one. */
    addNotice: (code: string, event?: object) => void notices.trigger(code, event),
    onNotice: notices.on,

    /** Asks for a problem's time. The reply comes as the bus topic "exercise.setTiming". */
    startTiming({ problemID, msgid }: { problemID: Id; msgid: number }): void {
      send('probleminfo', { problemid: problemID, msgid })
    },
  }
}

export type StudentLesson = ReturnType<typeof createStudentLesson>

const key: InjectionKey<StudentLesson> = Symbol('student lesson')

export const provideStudentLesson = (lesson: StudentLesson) => provideLocal(key, lesson)

export function useStudentLesson(): StudentLesson {
  const lesson = injectLocal(key)
  if (!lesson) throw new Error("useStudentLesson() works only inside the student's lesson page.")
  return lesson
}
