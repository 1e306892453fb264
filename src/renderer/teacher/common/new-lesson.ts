import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { session } from '@/renderer/common/session'
import { onlyEntry } from '@/renderer/features/lesson/lesson-calls'
import { useI18n } from '@/renderer/ui/i18n'
import type { DialogData } from '@/renderer/ui/use-lumo-confirm'
import type { NewLesson } from '@/shared/endpoints/lessons'
import type { Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { useStore } from '@/store'

/** Creates a lesson. After the reply, the window's token refers to it. */
export async function addLesson(lesson: NewLesson): Promise<CallResult<{ lessonId: Id }>> {
  const { dispatch } = useStore()
  const reply = await callService('POST', API.index.add_lesson, lesson, onlyEntry())
  if (!reply.ok) return reply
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
