import { API } from '@/renderer/common/api'
import { callQuietly, callService } from '@/renderer/common/call-service'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { session } from '@/renderer/common/session'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import {
  checkin,
  fetchClassroom,
  getDynamicInvitation,
  getLesson,
} from '@/renderer/features/lesson/lesson-calls'
import type { LessonExit } from '@/renderer/features/lesson/lesson-exit'
import type { LessonHost } from '@/renderer/features/lesson/lesson-session'
import { unsentMessages } from '@/renderer/features/lesson/unsent-messages'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { isOldLesson } from '@/shared/endpoints/lessons'
import { sameId } from '@/shared/records/id'
import type { Lesson } from '@/shared/records/lesson'
import { useStore } from '@/store'
import { onBeforeUnmount, watch } from 'vue'

/** The check-in source of the teacher's lesson page. */
const lessonPageSource = 10

/** Checks in, reads the lesson and opens the socket. */
export function useLessonStart(host: LessonHost, { exitToIndex }: LessonExit) {
  const { lessonId, socket, visibleLoading, whileInLesson, untilAnswered } = host
  const { state, dispatch } = useStore()
  const { t, tFamily } = useI18n()
  const confirm = useOwnConfirm()
  const { title } = document
  onBeforeUnmount(() => (document.title = title))
  // A document that is opened renames the lesson.
  watch(
    () => state.lesson?.title,
    lessonTitle => lessonTitle && (document.title = lessonTitle),
    { immediate: true }, // after a reload the lesson is in the store already
  )

  async function init(): Promise<void> {
    host.showLoading(3000)
    if (!lessonId.value) return
    const lesson = await enter()
    if (!lesson) return
    // Socket handlers and layers read both from the store.
    await whileInLesson(Promise.all([dispatchShared('setLesson', lesson), storePeople(lesson)]))
    void socket.keepOnDisk(unsentMessages(lesson.lessonId, host.checkin.identityId))
    socket.initws()
    host.readyLesson.value = lesson
    const { classroomId } = lesson
    if (!state.classroom.name && classroomId) {
      const { data: classroom } = await untilAnswered(() => fetchClassroom(classroomId))
      if (classroom) dispatch('setClassroom', classroom)
    }
    if (state.classroom.pro) void readUniversity()
    // If the overlay has a message, a layer has opened it meanwhile, and closes it.
    if (!host.loadingMessage.value) visibleLoading.value = false
  }

  /** Returns undefined, after telling the teacher why, if the lesson can't be entered. */
  async function enter(): Promise<Lesson | undefined> {
    let problem = ''
    try {
      // A teacher who comes from the home page has the lesson's token already, so this need not wait for the check-in.
      const early = readLesson()
      problem = await checkIn()
      const lesson = (await whileInLesson(early)) ?? (await whileInLesson(readLesson()))
      const changingCode = lesson?.qrCodeState ? await whileInLesson(getDynamicInvitation()) : {}
      // After a refusal the token of an earlier check-in still serves, but it also reads a lesson that is over.
      if (lesson && !lesson.endTime && changingCode) {
        lessonId.value = lesson.lessonId
        return { ...lesson, ...changingCode, lessonID: lesson.lessonId }
      }
    } catch (error) {
      console.error('[checkin] exception:%s', error)
    }
    offerRetry(problem || t('index.networkerrtips'), init)
    return undefined
  }

  /** The lesson with its fixed code. Undefined if it can't be read. */
  async function readLesson(): Promise<Lesson | undefined> {
    const [lesson, { data: invitation }] = await Promise.all([
      getLesson(),
      callQuietly('GET', API.teacher.get_invitation, undefined),
    ])
    // The token may still name the previous lesson, which must not be shown or ended.
    if (!lesson || !sameId(lesson.lessonId, lessonId.value)) return undefined
    return invitation || lesson.qrCodeState ? { ...lesson, ...invitation } : undefined
  }

  /** Returns the reason if the service refuses, and throws if the request fails. */
  async function checkIn(): Promise<string> {
    const reply = await whileInLesson(checkin(lessonId.value, lessonPageSource))
    // The newer check-in goes on.
    if (!reply.ok && reply.reason === 'cancelled') return new Promise(() => {})
    if (!reply.ok && reply.isNetworkError) throw reply
    if (!reply.ok) return reply.msg || tFamily('code', reply.code ?? '')
    // Lessons of older clients have no lesson socket.
    if (isOldLesson(reply.data) || !reply.data.lessonToken) return t('index.oldcoursecurversion')
    Object.assign(host.checkin, reply.data)
    if (reply.data.role) dispatch('setRole', reply.data.role)
    await whileInLesson(dispatchShared('setAuth', session.Authorization))
    return ''
  }

  /** Renews the lesson token after a refused hello. Returns whether to try the hello again. */
  async function checkInAgain(): Promise<boolean> {
    const problem = await checkIn().catch(error => console.error('[checkin] exception:%s', error))
    if (!problem) return true
    socket.closews()
    // The lesson goes on, so only its connection starts again.
    offerRetry(problem, async () => {
      if (await checkInAgain()) socket.initws()
    })
    return false
  }

  function offerRetry(message: string, retry: () => Promise<void>): void {
    visibleLoading.value = false
    confirm({
      data: {
        title: t('common.prompt'),
        message,
        confirmText: t('teacher.RecordingRetry'),
        cancelText: t('common.back'),
        showCancel: true,
      },
      confirm: () => void retry(),
      cancel: () => void exitToIndex(),
    })
  }

  /** Stores the lesson's teacher, and the user's identity in the lesson. */
  async function storePeople({ teacher }: Lesson): Promise<void> {
    if (teacher) dispatch('setTeacher', teacher)
    const { identityId } = host.checkin
    if (!state.user || !identityId) return
    const name = (sameId(teacher?.identityId, identityId) && teacher?.name) || state.user.name
    await dispatchShared('setUser', { ...state.user, identityId, name })
  }

  async function readUniversity(): Promise<void> {
    const { data: university } = await untilAnswered(() => callService('GET', API.teacher.get_university))
    if (!university) return
    const { universityId = 0, universityName = '' } = university
    dispatch('setUniversity', { universityId, universityName })
    await changeLesson({ universityId: Number(universityId) })
  }

  return { init, checkInAgain }
}
