import { bridge } from '@/renderer/common/bridge'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/**
 * Reports an expired sign-in, and opens the login page in the main window, which is minimised. The page stays, so that
 * the edits can be saved after signing in again.
 */
export function useSignOutNotice(): void {
  const { t } = useI18n()
  const { dispatch } = useStore()
  const confirm = useOwnConfirm()

  session.goLogoutCallback = () => {
    if (session.logoutConfirmVisible) return
    dispatch('setUser', null)
    session.logoutConfirmVisible = true
    confirm({
      data: { title: '', message: t('index.logintimeout'), confirmText: t('common.finishok') },
      confirm() {
        session.logoutConfirmVisible = false
        bridge.send('login-win-show')
      },
    })
  }
  onScopeDispose(() => {
    session.goLogoutCallback = undefined
    session.logoutConfirmVisible = false
  })
}
