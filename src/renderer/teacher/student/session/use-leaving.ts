import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import { indexIpc } from '@/renderer/common/index-ipc'
import type { LessonHost } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { InteractiveStatus } from '@/shared/constants'
import { isOldLesson, type JoinedLesson } from '@/shared/endpoints/lessons'
import { useStore } from '@/store'
import type { Ref } from 'vue'
import { onBeforeRouteLeave, useRouter } from 'vue-router'
import { helloexeInit, replyHello, settopwnd } from '../../common/addin/messages'
import { noteClosed, noteOpened } from '../../common/addin/open-presentations'
import { useAddinMessages, useMacAddinMessages } from '../../common/addin/use-addin-messages'
import { CheckinSource } from '../../common/lesson-entry'
import { forgetSignIn, leaveDirector, requestLogout, saveDirector } from '../../common/sign-out'
import { useExpiredLogin } from '../../common/use-expired-login'
import { useLessonLink } from '../../common/use-lesson-link'

/** The meeting needs a moment to hang up. */
const hangUpTime = 1000

/** The ways out of the student's lesson page, other than a take-over. */
export function useLeaving(host: LessonHost, isLoading: Readonly<Ref<boolean>>) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const confirm = useOwnConfirm()
  const toast = useToast()

  onBeforeRouteLeave(async () => {
    const hangUp = state.student.hasJoined && sleep(hangUpTime)
    await Promise.all([host.runLeaveSteps('exit'), hangUp])
  })

  async function closeLesson(): Promise<void> {
    await router.replace('/index')
    bridge.send('win-close', { page: 'student' })
  }

  async function leaveEndedLesson(): Promise<void> {
    await router.replace('/index')
    bridge.send('lesson-ended')
  }

  function handleLeaveInteractive(): void {
    dispatch('changeMeeting', { status: InteractiveStatus.HONGUP, otherscreen: false })
  }

  /**
   * Resolves to whether it worked. If the service can't be told, the user stays signed in, unless the session
   * `hasExpired` anyway.
   */
  async function handleLogout({ hasExpired = false } = {}): Promise<boolean> {
    if (!hasExpired) {
      // This window must not lie over the director's question.
      bridge.send('set-always-top', { alwaysOnTop: false })
      if (!(await saveDirector())) return false
    }
    if (state.student.hasJoined) {
      handleLeaveInteractive()
      // After the sign-out the service would not take the leave any more.
      if (!hasExpired) await sleep(hangUpTime)
    }
    try {
      await host.showLoadingDuring(requestLogout(), t('common.loadingwait'))
    } catch (error) {
      console.error('[handleLogout] exception:%s', error)
      if (!hasExpired) {
        toast({ message: t('index.networkerrtips'), type: 'warning' })
        return false
      }
    }
    if (!hasExpired) leaveDirector()
    forgetSignIn()
    dispatch('setUser', null)
    await router.replace('/login')
    bridge.send('win-close', { page: 'student' })
    bridge.send('close-all-window')
    bridge.send('set-always-top', { alwaysOnTop: false })
    return true
  }

  /** The link of a lesson on another server waits for the sign-in there, while this page's records are cleared. */
  async function signInElsewhere(): Promise<void> {
    const link = state.deepLinks
    if (await handleLogout()) dispatch('setDeepLinks', link)
  }
  useExpiredLogin(() => void handleLogout({ hasExpired: true }), { atStart: 'leave' })

  function enter(lesson: JoinedLesson): void {
    if (isOldLesson(lesson)) {
      void closeLesson().then(() => indexIpc.openWebview({ lessonId: lesson.lesson_id }))
      return
    }
    const query = { id: lesson.lessonId, source: CheckinSource.LINK, clone: lesson.clone ? 'true' : '' }
    void host.runLeaveSteps('exit').then(() => router.replace({ path: '/student', query }))
  }
  useLessonLink({
    // Not before the lesson's own check-in, whose token the link's check-in would replace.
    isReady: () => !isLoading.value,
    lessonId: () => host.lessonId.value,
    enter,
    signIn: () => void signInElsewhere(),
  })

  const ask = (message: string, answers: { confirm: () => void; cancel?: () => void }) =>
    confirm({
      data: {
        title: t('student.tip'),
        message,
        confirmText: t('common.finishok'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      ...answers,
    })

  const requests = {
    newlesson({ path }: { path?: string }) {
      if (bridge.platform === 'darwin') bridge.send('show-main-win')
      else settopwnd()
      ask(t('student.confirmleavelesson'), {
        confirm() {
          if (path) dispatch('changeOpenPresentations', { currPath: path })
          void router.replace('/class-opening').then(() => bridge.send('open-lesson'))
        },
      })
    },
    // The next lesson may be taught with it.
    presentationopened: ({ path, name }: { path?: string; name?: string }) => path && noteOpened(path, name),
    presentationclosed: noteClosed,
    logoff: () => void handleLogout(),
    relogin() {
      bridge.send('set-always-top', { alwaysOnTop: true })
      ask(t('index.logoutconfirmtips'), {
        confirm: () => void handleLogout(),
        cancel: () => bridge.send('set-always-top', { alwaysOnTop: false }),
      })
    },
  }
  // Without a reply to its hello its buttons would stay dead. It is told no lesson, since the user presents none.
  useAddinMessages({ ...requests, helloexe: () => helloexeInit(undefined) })
  useMacAddinMessages({ ...requests, hello: () => replyHello(undefined) })

  return { closeLesson, leaveEndedLesson }
}
