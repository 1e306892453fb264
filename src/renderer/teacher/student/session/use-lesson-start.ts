/*
 * Takes a student from an opened page to a connected lesson. The check-in comes first, then the
 * lesson is read and stored, and the socket is opened last, since its hello sends the identity,
 * token and lesson id gathered on the way. A step that fails or finds the lesson over ends the
 * sequence, mostly with a message whose confirmation leads home. `isLoading` falls on a refusal,
 * soon after the service's hello, or after a longest wait.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { session } from '@/renderer/common/session'
import { useTimers } from '@/renderer/common/use-timers'
import { checkin, fetchClassroom } from '@/renderer/features/lesson/lesson-calls'
import type { LessonHost } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { Roles, teaches } from '@/shared/constants'
import { isOldLesson } from '@/shared/endpoints/lessons'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import type { Ref } from 'vue'
import { useRoute } from 'vue-router'

const lessonEnded = 50004
const needsDynamicCode = 50070

/** Checks in, reads the lesson, opens the socket and says hello on every connect. */
export function useLessonStart(host: LessonHost, isLoading: Ref<boolean>, goHome: () => void): void {
  const { lessonId, socket, whileInLesson, untilAnswered } = host
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const { after } = useTimers()
  const confirm = useOwnConfirm()
  const { query } = useRoute()
  // A missing or non-numeric source becomes 0.
  const source = Number(query['source']) || 0
  // After a reload under a card's route, only the store knows.
  const clone = Boolean(query['id'] ? query['clone'] : state.lesson?.clone)

  function refuse(message: string): void {
    isLoading.value = false
    confirm({ data: { title: t('student.tip'), message, confirmText: t('common.iknown') }, confirm: goHome })
  }

  // A failure without a text of its own is shown as a network error.
  function giveUp(failure: CallFailure): void {
    const { reason, code, msg } = failure
    console.error('[initLesson] exception:%s', failure.message)
    if (code === lessonEnded) refuse(t('student.lessonend'))
    else if (code === needsDynamicCode) refuse(t('code.50070'))
    // After a cancelled call a newer check-in goes on; an expired sign-in has a message of its own.
    else if (reason !== 'cancelled' && reason !== 'signed-out') refuse(msg || t('index.networkerrtips'))
  }

  // On false, the failure has been dealt with here, so the caller just stops.
  async function checkIn(): Promise<boolean> {
    const reply = await untilAnswered(() => checkin(lessonId.value, source))
    if (!reply.ok) {
      giveUp(reply)
      return false
    }
    // Tested before anything is stored, so a refused lesson leaves neither role nor check-in data
    // behind.
    if (isOldLesson(reply.data)) {
      refuse(t('index.oldcoursecurversion'))
      return false
    }
    const role = reply.data.role ?? Roles.STUDENT
    // Filled in place, because `storeIdentity` and the hello read this same object later.
    Object.assign(host.checkin, reply.data)
    dispatch('setAuth', session.Authorization)
    dispatch('setRole', role)
    dispatch('student/setObserverMode', teaches(role))
    return true
  }

  async function initLesson(): Promise<void> {
    if (!(await checkIn())) return
    const reply = await untilAnswered(() => callService('GET', API.teacher.get_lesson))
    // An answer that succeeded but carries no lesson counts as a failure too.
    if (!reply.data) return reply.ok ? refuse(t('index.networkerrtips')) : giveUp(reply)
    const lesson = { ...reply.data, clone }
    // An ended lesson is stored as well, but gets no further: `readyLesson` stays unset and no
    // socket is opened.
    await whileInLesson(dispatchShared('setLesson', lesson))
    if (lesson.endTime) return refuse(t('student.lessonend'))

    // From here on the service's own id counts, also for the hello.
    lessonId.value = lesson.lessonId
    if (lesson.teacher) dispatch('setTeacher', lesson.teacher)
    storeIdentity()
    if (lesson.classroomId) void readClassroom(lesson.classroomId)
    host.readyLesson.value = lesson
    after(20, socket.initws)
    // Until now there was nothing to show but the wait.
    after(5000, () => (isLoading.value = false))
  }

  function storeIdentity(): void {
    const { user } = state
    const { identityId, identityName, identityNumber } = host.checkin
    // Without an identity from the check-in, the stored user stays as it is. An empty name or
    // number falls back to the user's own.
    if (!user || !identityId) return
    dispatch('setUser', {
      ...user,
      identityId,
      identityName: identityName || user.name,
      identityNumber: identityNumber || user.schoolNumber,
    })
  }

  // Runs beside the start and does not hold it up. A failure is only logged.
  async function readClassroom(classroomId: Id): Promise<void> {
    const { data: classroom } = await untilAnswered(() => fetchClassroom(classroomId))
    if (classroom) dispatch('setClassroom', { ...classroom, classroomId })
    else console.error('[getClassroom] the classroom could not be read')
  }

  // The values are read at each connect, so a reconnect sends the current ones.
  socket.onOpen(() =>
    socket.sendMsg({
      op: 'hello',
      userid: host.checkin.identityId ?? state.user?.id ?? '',
      role: 'student',
      auth: host.checkin.lessonToken ?? '',
      lessonid: lessonId.value,
      version: 5,
    }),
  )
  // Stays true across reconnects: once a hello has come, a later end of the lesson no longer sends
  // the student home from here.
  let hasHistory = false
  socket.onMessages({
    hello() {
      hasHistory = true
      after(300, () => (isLoading.value = false))
    },
    // Without the history, the lesson has ended since it was read, and there is nothing to stay for.
    lessonfinished: () => void (hasHistory || refuse(t('student.LESSON_FINISH'))),
  })

  // With no id there is nothing to check in to, so the wait ends at once.
  if (lessonId.value) void initLesson()
  else isLoading.value = false
}
