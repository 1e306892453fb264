import { API } from '@/renderer/common/api'
import { request, type Reply } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import type { DialogData } from '@/renderer/ui/use-lumo-confirm'
import type { Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { useStore } from '@/store'

/** What the service is asked for. */
export interface NewLesson {
  classroomId: Id
  title: string
  reservationId?: Id
  chapterId?: Id | null
  sectionId?: Id | null
  /** Classes that are taught together with it. */
  CloneClassrooms?: Id[]
  /** A test lesson, which counts nowhere. */
  informal?: true
  /** Students check in by a changing code. */
  qrCodeState?: number
}

/** Has the service open a lesson. From its reply on the window's token names it. */
export async function addLesson(lesson: NewLesson): Reply<{ lessonId: Id }> {
  const { dispatch } = useStore()
  const reply = await request.post<{ lessonId: Id }>(API.index.add_lesson, lesson)
  if (reply?.code !== 0) return reply
  const { lessonId } = reply.data
  if (session.Authorization) dispatch('setAuth', session.Authorization)
  dispatch('setNeedWakelesson', { [lessonId]: { lessonId, wakelesson: false } })
  return reply
}

/** Asked before a new lesson in a class in which he has left one running: back to it, or a new one? */
export function resumeQuestion({ courseName, classroomName }: OnLessonClassroom): DialogData {
  const { t } = useI18n()
  return {
    title: t('common.prompt'),
    message: t('index.nowcourseclassendtips', { courseName, classroomName }),
    confirmText: t('index.restart'),
    cancelText: t('index.norecover'),
    cancelClass: 'index-confirm-end-lesson-button',
    showCancel: true,
    enterConfirms: true,
    showClose: true,
    noshadow: true,
  }
}
