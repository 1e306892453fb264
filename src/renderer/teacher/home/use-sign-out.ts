import { indexIpc } from '@/renderer/common/index-ipc'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'
import { forgetSignIn, leaveDirector, requestLogout, saveDirector } from '../common/sign-out'
import { useExpiredLogin } from '../common/use-expired-login'

interface Page {
  /** Called before the page is left. */
  forgetUser: () => void
  /** Shows the loading overlay for at most this long; returns a function that hides it. */
  showLoading: (milliseconds: number) => () => void
}

/** Signing out and navigating from the home page to the login page. */
export function useSignOut({ forgetUser, showLoading }: Page) {
  const { t } = useI18n()
  const { dispatch } = useStore()
  const router = useRouter()
  const confirm = useOwnConfirm()
  const toast = useToast()
  /** What the login page is opened for. If it is the add-in, its request goes on after the sign-in. */
  let from: 'index' | 'addin' = 'index'

  /** Clears the local user. `si` is the index of a server that the user has just chosen. */
  async function goLogin(si?: number): Promise<void> {
    forgetUser()
    dispatch('setUser', null)
    await router.replace({ path: '/login', query: { from, si } })
  }

  function clearSignIn(): Promise<void> {
    const left = goLogin()
    dispatch('reset')
    forgetSignIn()
    indexIpc.closeAllWindows()
    return left
  }

  const logFailure = (error: unknown) => console.error('[requestLogout] exception:%s', error)

  /** The user stays signed in if the request fails. */
  async function logout(): Promise<void> {
    // No "sign in again" prompt if the session has already expired.
    session.logoutConfirmVisible = true
    const hideLoading = showLoading(10_000)
    try {
      if (!(await saveDirector())) return
      await requestLogout()
      leaveDirector()
      await clearSignIn()
    } catch (error) {
      logFailure(error)
      toast({ message: t('index.networkerrtips'), type: 'warning' })
    } finally {
      hideLoading()
      session.logoutConfirmVisible = false
    }
  }

  const leave = () => {
    requestLogout().catch(logFailure)
    void clearSignIn()
  }
  useExpiredLogin(leave)

  function confirmLogout(): void {
    confirm({
      data: {
        title: t('student.tip'),
        message: t('index.logoutconfirmtips'),
        confirmText: t('common.finishok'),
        cancelText: t('common.cancel'),
        showCancel: true,
        enterConfirms: true,
        noshadow: true,
      },
      confirm: logout,
    })
  }

  return { goLogin, logout, confirmLogout, onLoginRequested: () => void (from = 'addin') }
}
