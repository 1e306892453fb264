/*
 * Takes the teacher out of a lesson, whether he leaves it running, hands it over or ends it, or
 * the service or an expired sign-in sends him away. quitLesson and endLesson clear up by
 * themselves, while the other ways share beforeExit. Two flags join them: hasLeft stops beforeExit
 * and endLesson when they resume after the page is gone, and hasEndLesson keeps finishedLesson
 * from leading home when endLesson is already at it.
 */
import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import type { LessonSocket } from '@/renderer/common/lesson/use-lesson-socket'
import { request } from '@/renderer/common/request'
import { useEventListener } from '@/renderer/common/use-event-listener'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { AddinStatusMap, LessonType } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { AddinMessage } from '@/shared/records/addin'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { onBeforeUnmount, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import { endshow } from '../common/addin/messages'
import { useExpiredLogin } from '../common/use-expired-login'
import type { Visit } from './use-visit'

interface Page {
  lessonId: Readonly<Ref<Id>>
  visit: Visit
  socket: LessonSocket
  visibleLoading: Ref<boolean>
}

/** Every way out of the lesson. */
export function useLessonExit({ lessonId, visit, socket, visibleLoading }: Page) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const toast = useToast()
  const { after } = useTimers()
  /** The teacher has ended the lesson here. */
  let hasEndLesson = false
  /** What comes later than that would clear the next lesson. */
  let hasLeft = false
  onBeforeUnmount(() => void (hasLeft = true))
  // The mouse's back button is no way out: a thumb touches it by accident.
  useEventListener(window, 'mouseup', event => event.button > 2 && event.preventDefault())

  const hasAddin = () => state.addinStatus !== AddinStatusMap.NO
  // Nothing reports back that the live stream has stopped, so the caller gets a fixed pause
  // instead.
  const endLive = async (from: 'quit' | 'end', patience: number) => {
    eventBus.emit('LIVE_SETTING', { command: 'EndLive', val: { from } })
    await sleep(patience)
  }
  const letAddinGo = () => dispatch('sendAddinMsg', { op: 'updatelesson', role: 'exe', haslessons: true })

  async function beforeExit({ keepAddin = false } = {}): Promise<void> {
    visit.end()
    if (hasAddin()) {
      // With keepAddin the status stays as it is: endLesson may just have passed STARTING to the
      // store, which QUIT would replace.
      if (!keepAddin) dispatch('setAddinStatus', AddinStatusMap.QUIT)
      endshow()
      dispatch('setVisibleAddin', false)
      letAddinGo()
      await sleep(300)
    }
    if (state.lesson?.type === LessonType.LIVE) await endLive('quit', 1000)
    // With an add-in and a live lesson the pauses add up to 300 + 1000 = 1300 ms, long enough for
    // the page to be unmounted meanwhile.
    if (hasLeft) return
    socket.closews()
    dispatch('reset')
  }

  /** The home page, and the window in its size. */
  async function goHome({ lessonGoesOn }: { lessonGoesOn: boolean }): Promise<void> {
    await router.replace('/index')
    // The flag decides only which message goes over the bridge; the route is the same either way.
    if (lessonGoesOn) bridge.send('win-close', { page: 'teacher' })
    else bridge.send('teacher-end-lesson')
  }

  function goLogin(): void {
    void router.replace('/login')
    bridge.send('teacher-end-lesson')
  }
  useExpiredLogin(goLogin, { noshadow: true, stop: () => void beforeExit(), atStart: 'leave' })

  async function exitToIndex(): Promise<void> {
    await beforeExit()
    await goHome({ lessonGoesOn: true })
  }

  async function becomeStudent(agreed = false): Promise<void> {
    // Put together before the pauses in beforeExit. Without agreement the spread adds nothing, so
    // the student page finds no `from` at all.
    const query = { id: lessonId.value, source: 0, ...(agreed && { from: 'teacher' }) }
    await beforeExit()
    // Going back must not lead to a lesson that somebody else presents.
    await router.replace({ path: '/student', query })
  }

  async function quitLesson(): Promise<void> {
    visit.end()
    // Gentler than beforeExit: the add-in gets no endshow and no QUIT status, just word of the
    // lessons.
    if (hasAddin()) letAddinGo()
    if (state.lesson?.type === LessonType.LIVE) await endLive('quit', 1000)
    socket.closews()
    dispatch('reset')
    await goHome({ lessonGoesOn: true })
  }

  async function endLesson(cause?: AddinMessage): Promise<void> {
    // The flag is never set back, so a second call does nothing, even after a failure.
    if (hasEndLesson) return
    hasEndLesson = true
    visibleLoading.value = true
    // The request may take 10 s, but the loading sign goes after 5.
    after(5000, () => (visibleLoading.value = false))
    if (state.lesson?.type === LessonType.LIVE) await endLive('end', 500)
    else eventBus.emit('LIVE_SETTING', { command: 'CloseLive' })
    eventBus.emit('UPLOAD', { command: 'ClearTempFiles' })
    eventBus.emit('LESSON', { command: 'STOP_SPEECH_TASK' })

    // Until the lesson was read, the window's token may name another one, which would end.
    const isRead = sameId(state.lesson?.lessonID, lessonId.value)
    // An object, not undefined: it passes the check for an empty reply below, and its code, not
    // being 0, then leads to the toast and home.
    const failure = { code: undefined }
    const patience = { timeout: 10_000 }
    const reply = isRead
      ? await request.post(API.teacher.end_lesson, {}, {}, patience).catch(() => failure)
      : failure
    if (!reply || hasLeft) return // signed out, he is led away from here
    if (reply.code !== 0) {
      toast({ message: t('teacher.endlessonfail'), type: 'warning', duration: 3000 })
      return goHome({ lessonGoesOn: true })
    }
    if (state.visibleAddin || hasAddin()) {
      const message = { op: 'lessonfinished', lessonid: lessonId.value } as const
      dispatch('sendAddinMsg', message)
      dispatch('setSocketMsg', message)
      dispatch('resetAddin', AddinStatusMap.STARTING)
    }
    visit.end()
    dispatch('resetEndLesson')
    dispatch('setUnlockproblem', [])
    localStorage.removeItem('unlockedproblem')
    // The add-in that signs the teacher out leads to the login page.
    if (cause?.op !== 'relogin' && cause?.op !== 'logoff') await goHome({ lessonGoesOn: false })
  }

  /** The service says that the lesson is over. */
  async function finishedLesson({
    lessonid,
  }: IncomingMessage<'lessonfinished' | 'forcequit'>): Promise<void> {
    // A message that names no lesson counts as meant for this one.
    if (lessonid && !sameId(lessonid, lessonId.value)) return
    dispatch('setMessage', t('student.LESSON_FINISH'))
    await beforeExit({ keepAddin: hasEndLesson })
    dispatch('resetEndLesson')
    // Leaves three seconds to read the message.
    if (!hasEndLesson) after(3000, () => void goHome({ lessonGoesOn: false }))
  }

  socket.onMessages({
    lessonfinished: finishedLesson,
    forcequit(message) {
      // Has to come first, since beforeExit sets visibleAddin to false.
      if (state.visibleAddin) dispatch('sendAddinMsg', { ...message })
      return finishedLesson(message)
    },
  })

  return { exitToIndex, becomeStudent, quitLesson, endLesson }
}
