import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import type { LessonExit } from '@/renderer/features/lesson/lesson-exit'
import type { LeaveReason, LessonHost } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { AddinMessage } from '@/shared/addin-messages'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { onBeforeUnmount } from 'vue'
import { useRouter } from 'vue-router'
import { useExpiredLogin } from '../../common/use-expired-login'

const signOutOps = new Set<AddinMessage['op']>(['relogin', 'logoff', 'switchconfigindex'])

/** Every way out of the lesson. What an area has to do on the way is in its layer's `onLeave`. */
export function useLeaving(host: LessonHost): LessonExit {
  const { lessonId, socket } = host
  const { dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const toast = useToast()
  const { after } = useTimers()
  /** The teacher has asked to end the lesson here. */
  let hasEndLesson = false
  /** The socket has reported the end. */
  let isFinished = false
  /** From then on a reset or a route change would hit the next page. */
  let isUnmounted = false
  onBeforeUnmount(() => void (isUnmounted = true))

  /** Returns false if the page has gone meanwhile. */
  async function beforeExit(reason: LeaveReason): Promise<boolean> {
    await host.runLeaveSteps(reason)
    if (isUnmounted) return false
    socket.closews()
    dispatch('reset')
    return true
  }

  /** Opens the home page and restores the window's size. */
  async function goHome({ lessonGoesOn }: { lessonGoesOn: boolean }): Promise<void> {
    await router.replace('/index')
    if (lessonGoesOn) bridge.send('win-close', { page: 'teacher' })
    else bridge.send('teacher-end-lesson')
  }

  function goLogin(): void {
    void router.replace('/login')
    bridge.send('teacher-end-lesson')
  }
  useExpiredLogin(goLogin, { stop: () => void beforeExit('exit'), atStart: 'leave' })

  async function leaveForHome(reason: LeaveReason): Promise<void> {
    if (await beforeExit(reason)) await goHome({ lessonGoesOn: !isFinished })
  }

  async function becomeStudent(agreed = false, successor?: Id): Promise<void> {
    const query = { id: lessonId.value, source: 0, ...(agreed && { from: 'teacher', successor }) }
    // Replaced, so that going back does not lead to a lesson that somebody else presents.
    if (!(await beforeExit('exit'))) return
    await router.replace({ path: '/student', query })
    bridge.send('index-join-course', { lessonId: query.id })
  }

  async function requestEnd(): Promise<'ended' | 'failed' | 'signed-out'> {
    if (isFinished) return 'ended'
    // Until the lesson has been read, the window's token may name another lesson, which would be ended.
    if (!host.readyLesson.value) return 'failed'
    const reply = await callService('POST', API.teacher.end_lesson, undefined, { timeout: 10_000 })
    if (!reply.ok && reply.reason === 'signed-out') return 'signed-out'
    return reply.ok || isFinished ? 'ended' : 'failed'
  }

  async function endLesson(cause?: AddinMessage): Promise<void> {
    if (hasEndLesson) return
    hasEndLesson = true
    host.showLoading(20_000)
    await host.runLeaveSteps('end')
    const result = await requestEnd()
    if (result === 'signed-out' || isUnmounted) return
    if (result === 'failed') {
      toast({ message: t('teacher.endlessonfail'), type: 'warning', duration: 3000 })
      return goHome({ lessonGoesOn: true })
    }
    await host.runEndedSteps()
    if (isUnmounted) return
    socket.closews()
    dispatch('resetEndLesson')
    // The add-in's sign-out opens the login page itself.
    if (!cause || !signOutOps.has(cause.op)) await goHome({ lessonGoesOn: false })
  }

  async function finishedLesson(): Promise<void> {
    if (isFinished) return
    isFinished = true
    dispatch('setMessage', t('student.LESSON_FINISH'))
    if (hasEndLesson || !(await beforeExit('finished'))) return
    dispatch('resetEndLesson')
    after(3000, () => void goHome({ lessonGoesOn: false }))
  }

  socket.onMessages({ lessonfinished: finishedLesson, forcequit: finishedLesson })

  return {
    endLesson,
    becomeStudent,
    quitLesson: () => leaveForHome('quit'),
    leaveShowAlone: () => leaveForHome('unused'),
    leaveLesson: () => beforeExit('exit'),
    exitToIndex: () => leaveForHome('exit'),
  }
}
