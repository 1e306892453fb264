import { provideLessonExit } from '@/renderer/features/lesson/lesson-exit'
import { provideLessonSession, type LessonSession } from '@/renderer/features/lesson/lesson-session'
import { useStore } from '@/store'
import { useRoute } from 'vue-router'
import { useClassScreenMessages } from './use-class-screen-messages'
import { useLeaving } from './use-leaving'
import { useLessonBus } from './use-lesson-bus'
import { useLessonStart } from './use-lesson-start'
import { usePageRequests } from './use-page-requests'
import { usePresenting } from './use-presenting'

/** Starts the session of the teacher's lesson page and provides it to the layers. It knows no area. */
export function provideTeacherSession(): LessonSession {
  const { state } = useStore()
  const { name, query } = useRoute()
  // After a reload under a child route, the query is the child's.
  const lessonId = name === 'teacher' ? String(query.id ?? '') : (state.lesson?.lessonId ?? '')

  const host = provideLessonSession(lessonId, { heartbeat: true })
  const exit = useLeaving(host)
  provideLessonExit(exit)
  const { init, checkInAgain } = useLessonStart(host, exit)
  usePresenting(host, exit, checkInAgain)
  usePageRequests()
  useClassScreenMessages()
  useLessonBus()

  void init()
  return host
}
