import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/** A page that was just loaded finds out by itself that nobody is signed in. */
const startTime = 30_000

/**
 * For pages that need a signed-in user: when the service has ended the sign-in they say so, and `leave` has
 * to lead to the login page, whatever the service answers on the way.
 */
export function useExpiredLogin(leave: () => void, { noshadow = false } = {}): void {
  const { t } = useI18n()
  const { dispatch } = useStore()
  const confirm = useOwnConfirm()

  session.goLogoutCallback = () => {
    if (session.logoutConfirmVisible) return
    dispatch('setUser', null)
    if (Date.now() - session.__APP_START_TIME__ <= startTime) return
    session.__APP_START_TIME__ = Date.now()
    session.logoutConfirmVisible = true
    confirm({
      data: { message: t('index.logintimeout'), confirmText: t('common.finishok'), noshadow },
      confirm: leave,
    })
  }
  // The next page's own callback is set right after this.
  onScopeDispose(() => {
    session.goLogoutCallback = undefined
    session.logoutConfirmVisible = false
  })
}
