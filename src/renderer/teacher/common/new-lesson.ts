import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { session } from '@/renderer/common/session'
import { isEntered, onlyEntry } from '@/renderer/features/lesson/lesson-calls'
import { useI18n } from '@/renderer/ui/i18n'
import type { DialogData } from '@/renderer/ui/use-lumo-confirm'
import type { NewLesson } from '@/shared/endpoints/lessons'
import type { Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { useStore } from '@/store'

/**
 * Creates a lesson, which the window's token then refers to. If another one has been entered meanwhile or `isWanted`
 * returns false, the new one ends again, and the result is undefined.
 */
export async function addLesson(
  lesson: NewLesson,
  isWanted: () => boolean,
): Promise<CallResult<{ lessonId: Id }> | undefined> {
  const { dispatch } = useStore()
  const { signal } = onlyEntry()
  let token = ''
  const reply = await callService('POST', API.index.add_lesson, lesson, {
    takeToken: ofLesson => (token = ofLesson),
  })
  if (signal.aborted || !isWanted()) {
    // The teacher may have entered it from the list of running lessons, and a booked one could not be started again.
    const isForgotten = reply.ok && !isEntered(reply.data.lessonId) && !lesson.reservationId
    const config = { headers: { Authorization: `Bearer ${token}` }, takeToken() {} }
    if (isForgotten) void callService('POST', API.teacher.end_lesson, undefined, config)
    return undefined
  }
  if (!reply.ok) return reply
  const { lessonId } = reply.data
  if (token) dispatch('setAuth', (session.Authorization = token))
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
