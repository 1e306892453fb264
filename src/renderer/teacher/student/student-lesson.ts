import type { LessonSession } from '@/renderer/features/lesson/lesson-session'
import type { LessonGroup, ReviewStatus } from '@/shared/endpoints/student-lesson'
import type { Id } from '@/shared/records/id'
import type { Presentation } from '@/shared/records/presentation'
import type { ProblemEntry, TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { createEventHook, injectLocal, provideLocal, refAutoReset } from '@vueuse/core'
import { computed, reactive, ref, shallowReactive, shallowRef, type InjectionKey } from 'vue'
import { boardsOf } from './timeline/boards'

/** What the student's lesson page knows besides the cards. Every map is keyed by `String(id)`. */
export function createStudentLesson({ send }: Pick<LessonSession, 'send'>, from = '') {
  const notices = createEventHook<[code: string, event?: object]>()
  const entries = shallowRef(new Map<string, TimelineEntry>())
  const visibleDepriveTips = refAutoReset(false, 8000)
  if (from === 'teacher') visibleDepriveTips.value = true
  return {
    /** Shows the way back to a user who has just left the teacher's page. It outlives the bar, which is remounted. */
    visibleDepriveTips,
    /** The card whose page the route shows. It follows the selection once that page has loaded. */
    openCard: shallowRef<TimelineCard>(),
    /** The keys of the cards that came while the student was there, each until the teacher returns to it. */
    newCards: new Set<string>(),
    /** The lesson's timeline, oldest first. */
    entries,
    presentationMap: new Map<string, Presentation>(),
    /** The problems of these. The answering pages keep the student's answer in `problem.result`. */
    problemMap: reactive(new Map<string, ProblemEntry>()),
    quizMap: new Map<string, { answered: true }>(),
    groupMap: new Map<string, LessonGroup>(),
    groupReviewMap: new Map<string, ReviewStatus>(),
    boardMap: computed(() => boardsOf(entries.value.values())),
    /** What the student has marked as unclear or as a favourite, each by its `markKey`. */
    marks: shallowReactive(new Set<string>()),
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
