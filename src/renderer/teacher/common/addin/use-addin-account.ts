import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useI18n } from '@/renderer/ui/i18n'
import { useLumoConfirm } from '@/renderer/ui/use-lumo-confirm'
import type { FromAddin } from '@/shared/addin-messages'
import { findServer } from '@/shared/service-constants'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'
import { chooseServer } from '../choose-server'
import { forgetSignIn, leaveDirector, requestLogout, resetLogoutState, saveDirector } from '../sign-out'
import { comeToFront } from './messages'
import { useAddinMessages, useMacAddinMessages } from './use-addin-messages'

type SignOut = FromAddin<'logoff' | 'relogin' | 'switchconfigindex'>

/** What a page contributes to the add-in's sign-in and sign-out. */
export interface AccountPage {
  /** Awaited while the session is still valid. The lesson page ends its lesson here. */
  beforeSignOut?: (cause: SignOut) => unknown
  /** The login page starts afresh. */
  init?: () => void
  /** The add-in asks for a sign-in, for which any other page is left for the login page. */
  onLoginRequested?: () => void
}

/** The add-in follows a server switch with a "logoff" of its own. It outlives the page, which the switch replaces. */
let switchServerPending = false

/** Sign-in, sign-out and change of server at the add-in's request. The timers outlive the page on purpose. */
export function useAddinAccount(page: AccountPage) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const confirm = useLumoConfirm()
  const isOnLoginPage = () => router.currentRoute.value.name === 'login'

  async function wakeLoginWin(): Promise<void> {
    page.onLoginRequested?.()
    if (!isOnLoginPage()) {
      await router.replace({ path: '/login', query: { from: 'addin' } })
      await sleep(120)
    }
    bridge.send('show-main-window')
    bridge.send('set-always-top', { alwaysOnTop: true })
    await sleep(120)
    dispatch('sendAddinMsg', { op: 'login', hwnd: state.handle })
  }

  function confirmLogoutFromAddin(message: SignOut): void {
    comeToFront()
    const question = t(
      message.op === 'switchconfigindex' ? 'index.switchlogouttips' : 'index.logoutconfirmtips',
    )
    confirm({
      data: {
        title: t('student.tip'),
        // On a shared computer it can be an absent teacher's.
        message: state.lesson ? t('index.logoutendslesson') + question : question,
        confirmText: t('common.finishok'),
        cancelText: t('common.cancel'),
        showCancel: true,
        noshadow: true,
      },
      confirm: () => void logoutByAddin(message),
      cancel: () => bridge.send('win-minimize'),
    })
  }

  async function logoutByAddin(message: SignOut, beforeSignOut = page.beforeSignOut): Promise<void> {
    if (!(await saveDirector())) return
    const si = message.op === 'switchconfigindex' ? findServer(message.configindex)?.index : undefined
    const wasOnLoginPage = isOnLoginPage()
    if (si !== undefined) switchServerPending = true
    resetLogoutState()
    // The lesson's end and the sign-out have to reach the old server.
    if (!wasOnLoginPage) await signOut(() => beforeSignOut?.(message))
    leaveDirector()
    if (si !== undefined) switchServer(si)
    if (wasOnLoginPage) page.init?.()
    else await router.replace({ path: '/login', query: { from: 'addin', si } })

    bridge.send('close-all-window')
    bridge.send('set-always-top', { alwaysOnTop: false })
    if (message.op !== 'logoff') return
    bridge.send('open-login')
    bridge.send('win-minimize')
  }

  async function signOut(leavePage: () => unknown): Promise<void> {
    const wasInLesson = state.lesson !== null
    await leavePage()
    await requestLogout().catch(error => console.error('[requestLogout] exception:%s', error))
    forgetSignIn()
    await dispatchShared('setUser', null)
    if (wasInLesson) bridge.send('teacher-end-lesson')
  }

  function switchServer(index: number): void {
    switchServerPending = true
    chooseServer(index)
    setTimeout(() => (switchServerPending = false), 2000)
  }

  const handlers = {
    login: wakeLoginWin,
    relogin: confirmLogoutFromAddin,
    logoff: (message: FromAddin<'logoff'>) =>
      state.user && !switchServerPending && confirmLogoutFromAddin(message),
    switchconfigindex(message: FromAddin<'switchconfigindex'>) {
      const server = findServer(message.configindex)
      if (!server) return
      if (state.user) confirmLogoutFromAddin(message)
      else switchServer(server.index)
    },
  }
  useAddinMessages(handlers)
  useMacAddinMessages(handlers)

  return { logoutByAddin }
}
