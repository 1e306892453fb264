import { dispatchShared } from '@/renderer/common/dispatch-shared'
import {
  checkin,
  getClassroom,
  getInvitation,
  getLesson,
  getUniversity,
  type Invitation,
  type LessonCheckin,
} from '@/renderer/common/lesson/lesson-calls'
import type { LessonSocket } from '@/renderer/common/lesson/use-lesson-socket'
import { session } from '@/renderer/common/session'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { AddinStatusMap } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Lesson } from '@/shared/records/lesson'
import { useStore } from '@/store'
import { onBeforeUnmount, type Ref } from 'vue'
import { tryFullscreen, updateLesson, updateUser } from '../common/addin/messages'
import { changeLesson } from '../common/change-lesson'
import type { Visit } from './use-visit'

/** Tells the service that the teacher comes in by his lesson page. */
const lessonPageSource = 10

interface Page {
  lessonId: Ref<Id>
  /** The add-in has started the lesson. */
  fromAddin: boolean
  /** Gets what the check-in tells. */
  entry: Partial<LessonCheckin>
  visit: Visit
  visibleLoading: Ref<boolean>
  socket: LessonSocket
  loadMembers: () => Promise<void>
  fetchInvitation: () => Promise<Invitation | undefined>
  exitToIndex: () => Promise<void>
}

/** Brings the teacher into his lesson. */
export function useLessonStart(page: Page) {
  const { lessonId, fromAddin, entry, visit, visibleLoading } = page
  const { state, dispatch } = useStore()
  const { t, tFamily } = useI18n()
  const confirm = useOwnConfirm()
  const { after } = useTimers()
  const { title } = document
  onBeforeUnmount(() => (document.title = title))

  async function init(): Promise<void> {
    visibleLoading.value = true
    if (state.members.length > 0) dispatch('setMembers', [])
    const lesson = await enter()
    if (!lesson) return
    // What the socket brings is about this lesson, so it has to be everywhere first.
    await visit.during(dispatchShared('setLesson', lesson))
    page.socket.initws()
    document.title = lesson.title ?? ''
    introduce(lesson)
    void page.loadMembers()
    if (!state.classroom.name && lesson.classroomId) {
      const classroom = await visit.during(getClassroom(lesson.classroomId))
      if (classroom) dispatch('setClassroom', classroom)
    }
    if (state.classroom.pro) void readUniversity()
    tellAddin(lesson)
    visibleLoading.value = false
  }

  /** Nothing when the teacher can't come in. He knows why then. */
  async function enter(): Promise<Lesson | undefined> {
    let problem = ''
    try {
      problem = await checkIn()
      const lesson = await visit.during(getLesson())
      // Refused, the window's token still names the lesson before, which would show here and could be ended.
      if (lesson && sameId(lesson.lessonId, lessonId.value)) {
        const read = lesson.qrCodeState ? page.fetchInvitation : getInvitation
        const invitation = await visit.during(read())
        if (invitation) {
          lessonId.value = lesson.lessonId
          return { ...lesson, ...invitation, lessonID: lesson.lessonId }
        }
      }
    } catch (error) {
      console.error('[checkin] exception:%s', error)
    }
    refuse(problem || t('index.networkerrtips'))
    return undefined
  }

  /** Gives the reason when the service refuses, and fails when it can't be asked. */
  async function checkIn(): Promise<string> {
    const reply = await visit.during(checkin(lessonId.value, lessonPageSource))
    if (reply?.code !== 0) return reply?.msg || tFamily('code', reply?.code ?? '')
    // Lessons of older clients have no socket of this kind.
    if (!reply.data.lessonToken) return t('index.oldcoursecurversion')
    Object.assign(entry, reply.data)
    if (entry.role) dispatch('setRole', entry.role)
    await visit.during(dispatchShared('setAuth', session.Authorization))
    return ''
  }

  /** For a connection that the service doesn't accept. Tells whether another try makes sense. */
  async function checkInAgain(): Promise<boolean> {
    const problem = await checkIn().catch(error => console.error('[checkin] exception:%s', error))
    if (!problem) return true
    page.socket.closews()
    refuse(problem)
    return false
  }

  function refuse(message: string): void {
    visibleLoading.value = false
    confirm({
      data: {
        title: t('common.prompt'),
        message,
        confirmText: t('teacher.RecordingRetry'),
        cancelText: t('common.back'),
        showCancel: true,
      },
      confirm: () => void init(),
      cancel: () => void page.exitToIndex(),
    })
  }

  /** Who the teacher is in this lesson, and whose lesson it is. */
  function introduce({ teacher }: Lesson): void {
    const { identityId } = entry
    if (state.user && identityId) {
      const name = (sameId(teacher?.identityId, identityId) && teacher?.name) || state.user.name
      dispatch('setUser', { ...state.user, identityId, name })
    }
    if (teacher) dispatch('setTeacher', teacher)
  }

  async function readUniversity(): Promise<void> {
    const university = await visit.during(getUniversity())
    if (!university) return
    const { universityId = 0, universityName = '' } = university
    dispatch('setUniversity', { universityId, universityName })
    await changeLesson({ universityId: Number(universityId) })
  }

  function tellAddin(lesson: Lesson): void {
    const { addinStatus } = state
    if (addinStatus === AddinStatusMap.NO) return
    updateUser()
    updateLesson(lesson)
    if (fromAddin) dispatch('setAddinStatus', AddinStatusMap.QR)
    if (fromAddin || addinStatus === AddinStatusMap.SCREENING) after(1000, tryFullscreen)
    else if (addinStatus === AddinStatusMap.QUIT) dispatch('setAddinStatus', AddinStatusMap.STARTING)
  }

  return { init, checkInAgain }
}
