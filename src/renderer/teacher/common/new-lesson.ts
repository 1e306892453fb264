import { API } from '@/renderer/common/api'
import { request, type Reply } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import type { DialogData } from '@/renderer/ui/use-lumo-confirm'
import type { Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { useStore } from '@/store'

/** The request body for a new lesson. */
export interface NewLesson {
  classroomId: Id
  title: string
  reservationId?: Id
  chapterId?: Id | null
  sectionId?: Id | null
  /** Clone classes, taught together with the main class. */
  CloneClassrooms?: Id[]
  /** A test lesson, excluded from grades and attendance. */
  informal?: true
  /** Students check in with a dynamic QR code. */
  qrCodeState?: number
}

/** Creates a lesson. After the reply, the window's token refers to it. */
export async function addLesson(lesson: NewLesson): Reply<{ lessonId: Id }> {
  const { dispatch } = useStore()
  const reply = await request.post<{ lessonId: Id }>(API.index.add_lesson, lesson)
  if (reply?.code !== 0) return reply
  const { lessonId } = reply.data
  if (session.Authorization) dispatch('setAuth', session.Authorization)
  dispatch('setNeedWakelesson', { [lessonId]: { lessonId, wakelesson: false } })
  return reply
}

/** The dialog shown when the class already has a running lesson: resume it, or start a new one? */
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
