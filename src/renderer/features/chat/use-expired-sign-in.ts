/*
 * Hands `session` a callback that shows one dialog for an expired sign-in and dispatches `setUser`
 * with null on confirmation. The visibility flag lives in `session`, so repeated calls are ignored
 * until the dialog is confirmed or the scope that registered the callback is disposed.
 */
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/** For the AI windows: reports an expired sign-in once, then signs out everywhere. */
export function useExpiredSignIn(): void {
  const { t } = useI18n()
  const { dispatch } = useStore()
  const confirm = useOwnConfirm()

  session.goLogoutCallback = () => {
    if (session.logoutConfirmVisible) return
    session.logoutConfirmVisible = true
    confirm({
      data: { title: '', message: t('index.logintimeout'), confirmText: t('common.finishok') },
      confirm() {
        session.logoutConfirmVisible = false
        dispatch('setUser', null)
      },
    })
  }
  onScopeDispose(() => {
    session.goLogoutCallback = undefined
    session.logoutConfirmVisible = false
  })
}
