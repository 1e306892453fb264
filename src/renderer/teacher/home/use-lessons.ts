import { API } from '@/renderer/common/api'
import { callService, unwrap } from '@/renderer/common/call-service'
import { indexIpc } from '@/renderer/common/index-ipc'
import { checkin } from '@/renderer/features/lesson/lesson-calls'
import { clearUnlockedProblems } from '@/renderer/features/problems/unlocked-problems'
import { session } from '@/renderer/common/session'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { Roles, teaches } from '@/shared/constants'
import { isOldLesson, type JoinedLesson } from '@/shared/endpoints/lessons'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { useStore } from '@/store'
import { until } from '@vueuse/core'
import { getCurrentScope } from 'vue'
import { comeToFront } from '../common/addin/messages'
import { CheckinSource, useEnterLesson, type LessonEntry } from '../common/lesson-entry'
import { presentingColleague } from '../common/lesson-presenter'

interface Page {
  /** Shows the loading overlay for at most this long; returns a function that hides it. */
  showLoading: (milliseconds: number) => () => void
  /** Loads the lists anew. */
  refresh: () => void
}

const currentVersion = 5

/** Entering and ending running lessons from the home page. */
export function useLessons({ showLoading, refresh }: Page) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const confirm = useOwnConfirm()
  const toast = useToast()
  const enterLesson = useEnterLesson()
  const { after } = useTimers()
  const page = getCurrentScope()!
  const warn = (message: string) => toast({ message, type: 'warning', duration: 3000 })

  async function classOpeningHandle(entry: LessonEntry, role: Roles, source?: CheckinSource): Promise<void> {
    showLoading(3000)
    // After a new sign-in on a slow line the lists can be here first.
    await until(() => state.user).toBeTruthy()
    await enterLesson(entry, role, source)
  }

  /** A lesson that an older client teaches. */
  function notSupportJoin(): void {
    confirm({
      data: {
        title: t('common.prompt'),
        message: t('index.oldcoursecurversion'),
        confirmText: t('teacher.iknown'),
        noshadow: true,
      },
    })
  }

  /** A click on a card: resumes the teacher's lesson, or joins as a student. */
  async function joinInCourse(entry: OnLessonClassroom): Promise<void> {
    const { lessonId, role, version } = entry
    const isCurrent = Number(version) === currentVersion
    if (!isCurrent) return teaches(role) ? notSupportJoin() : indexIpc.openWebview({ lessonId })

    const source = teaches(role) ? CheckinSource.TEACHING : CheckinSource.LESSON_LIST
    const hideLoading = showLoading(10_000)
    try {
      // Enter even on an error code: the lesson page checks in again and shows the error.
      const reply = await checkin(lessonId, source)
      if (!reply.ok && reply.isNetworkError) throw reply
      if (!reply.ok && ['signed-out', 'cancelled'].includes(reply.reason)) return
      if (session.Authorization) dispatch('setAuth', session.Authorization)
      await classOpeningHandle(entry, role, source)
    } catch (error) {
      console.error('[preJoinClass] exception:%s', error)
      warn(t('index.networkerrtips'))
    } finally {
      hideLoading()
    }
  }

  /** After a check-in by code or link. Returns false if the lesson can't be entered. */
  function enterCheckedIn(lesson: JoinedLesson, source: CheckinSource): boolean {
    if (!isOldLesson(lesson)) {
      // The record is stored in the clear, and the lesson page gets a token of its own.
      const { lessonToken: _, ...entry } = lesson
      void classOpeningHandle(entry, entry.role || Roles.STUDENT, source)
    } else if (!lesson.is_teacher) indexIpc.openWebview({ lessonId: lesson.lesson_id })
    else {
      notSupportJoin()
      return false
    }
    return true
  }

  // ── Ending

  function mayEnd({ clone, openTeacher }: OnLessonClassroom): boolean {
    if (clone) warn(t('common.clonenosupported'))
    else if (!openTeacher) warn(t('common.endlessonnosupported'))
    return openTeacher && !clone
  }

  /** Asks first; at the add-in's request only if a colleague would lose the class, or might. */
  async function endCurrentLesson(entry: OnLessonClassroom, isForAddin = false): Promise<void> {
    if (!mayEnd(entry)) return
    const hideLoading = showLoading(10_000)
    const isCurrent = Number(entry.version) === currentVersion
    const name = isCurrent ? await presentingColleague(entry.lessonId) : ''
    hideLoading()
    // From now on the token can be another lesson's, which would be ended.
    if (!page.active) return
    if (isForAddin && name === '') return endAndRefresh(entry)
    if (isForAddin) comeToFront()
    confirm({
      data: {
        title: t('index.isendclass'),
        message: name ? t('index.endscolleague', { name }) : t('index.endclasstips'),
        confirmText: t('index.endclass'),
        cancelText: t('common.cancel'),
        showCancel: true,
        noshadow: true,
      },
      confirm: () => endAndRefresh(entry),
    })
  }

  async function endAndRefresh(entry: OnLessonClassroom): Promise<void> {
    const hideLoading = showLoading(10_000)
    try {
      if (Number(entry.version) === currentVersion) await postEnd(entry)
      else await endOldLesson(entry)
    } catch (error) {
      console.error('[endLesson] exception:%s', error)
      warn(t('teacher.endlessonfail'))
    }
    // The service updates its lists with a short delay.
    after(100, () => {
      refresh()
      hideLoading()
    })
  }

  /** The service ends the lesson that the token refers to, so check in first. */
  async function postEnd({ lessonId }: OnLessonClassroom): Promise<void> {
    unwrap(await checkin(lessonId, CheckinSource.TEACHING))
    unwrap(await callService('POST', API.teacher.end_lesson))
    clearUnlockedProblems()
  }

  async function endOldLesson({ lessonId, version }: OnLessonClassroom): Promise<void> {
    const reply = await callService('POST', API.teacher.end_old_lesson, {
      is_web: true,
      UserID: Number(state.user?.id),
      Version: version,
      Language: 'zh-CN',
      LessonID: lessonId,
    })
    if (reply.ok) return
    if (reply.isNetworkError) throw reply
    warn(reply.msg || t('common.clonenosupported'))
  }

  return {
    joinInCourse,
    enterCheckedIn,
    classOpeningHandle,
    endCurrentLesson,
    /** At the add-in's request. */
    endLesson: async (entry?: OnLessonClassroom) =>
      entry ? endCurrentLesson(entry, true) : warn(t('teacher.endlessonfail')),
  }
}
