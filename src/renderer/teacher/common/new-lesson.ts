import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { session } from '@/renderer/common/session'
import { isEntered, onlyEntry } from '@/renderer/features/lesson/lesson-calls'
import { useI18n } from '@/renderer/ui/i18n'
import type { DialogData } from '@/renderer/ui/use-lumo-confirm'
import type { NewLesson } from '@/shared/endpoints/lessons'
import { sameId, type Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { useStore } from '@/store'
import type { LessonEntry } from './lesson-entry'
import { presentingColleague } from './lesson-presenter'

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

interface RunningLesson extends OnLessonClassroom {
  /** The colleague who presents a lesson that the user has opened. */
  presenter?: string
}

/** The lesson that runs in the class. It counts as a colleague's if one presents it now. */
export async function findRunningLesson(
  lessons: OnLessonClassroom[],
  classroomId: Id,
): Promise<RunningLesson | undefined> {
  const lesson = lessons.find(one => sameId(one.classroomId, classroomId))
  const presenter = lesson?.openTeacher && (await presentingColleague(lesson.lessonId))
  return presenter ? { ...lesson, openTeacher: false, presenter } : lesson
}

/**
 * The dialog shown when the class already has a running lesson: enter that one, or start a new one? With a second
 * lesson, a colleague's class would be in two.
 */
export function resumeQuestion({ presenter, openTeacher, ...lesson }: RunningLesson): DialogData {
  const { t } = useI18n()
  const { courseName, classroomName } = lesson
  const place = { courseName, classroomName }
  const texts = openTeacher
    ? {
        message: t('index.nowcourseclassendtips', place),
        confirmText: t('index.restart'),
        cancelText: t('index.norecover'),
        cancelClass: 'index-confirm-end-lesson-button',
      }
    : {
        message: presenter
          ? t('index.colleaguepresents', { ...place, name: presenter })
          : t('index.colleagueteaches', place),
        confirmText: t('index.enterclass'),
        cancelText: t('index.kaishouke'),
      }
  return {
    title: t('common.prompt'),
    ...texts,
    showCancel: true,
    enterConfirms: true,
    showClose: true,
    noshadow: true,
  }
}

/** What leads into the lesson of that dialog: the own one goes on, and a colleague's is watched. */
export function resumedEntry(lesson: OnLessonClassroom): LessonEntry {
  const { classroomId, lessonId, openTeacher } = lesson
  // Not the whole own entry: its `clone` would lead to student mode.
  return openTeacher ? { classroomId, lessonId, wakelesson: true, from: 'addin' } : lesson
}
