import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'

/** An AI window belongs to the signed-in teacher: it closes when the sign-in has expired or another one signs in. */
export function registerLogoutCallback(close: () => void): void {
  const { t } = useI18n()
  const { state, dispatch } = useStore()
  const confirm = useOwnConfirm()

  watch(
    () => state.user?.id,
    // A window that is opened right after the sign-in sees its user arrive. One that has said that nobody is signed in may
    // show what somebody else has asked.
    (_id, previous) => (previous !== undefined || session.logoutConfirmVisible) && close(),
  )

  session.goLogoutCallback = () => {
    if (session.logoutConfirmVisible) return
    session.logoutConfirmVisible = true
    confirm({
      data: { message: t('index.logintimeout'), confirmText: t('common.finishok') },
      confirm() {
        session.logoutConfirmVisible = false
        dispatch('setUser', null)
        close()
      },
    })
  }
  onScopeDispose(() => {
    session.goLogoutCallback = undefined
    session.logoutConfirmVisible = false
  })
}
