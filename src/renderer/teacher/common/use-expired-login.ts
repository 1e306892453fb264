import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/** In a main window that was just opened, nobody needs to hear that his sign-in has ended. */
const startTime = 30_000

interface Options {
  noshadow?: boolean
  /** What ends at once, without waiting for an answer. */
  stop?: () => void
  /** What to do in a window that was just opened. Some pages find out by themselves that they have to leave. */
  atStart?: 'stay' | 'leave' | 'ask'
}

/**
 * For pages that need a signed-in user: when the service has ended the sign-in they say so, and `leave` has
 * to lead to the login page, whatever the service answers on the way.
 */
export function useExpiredLogin(
  leave: () => void,
  { noshadow = false, stop, atStart = 'stay' }: Options = {},
): void {
  const { t } = useI18n()
  const { dispatch } = useStore()
  const confirm = useOwnConfirm()

  session.goLogoutCallback = () => {
    if (session.logoutConfirmVisible) return
    dispatch('setUser', null)
    stop?.()
    const isStart = Date.now() - session.__APP_START_TIME__ <= startTime
    const next = isStart ? atStart : 'ask'
    if (next === 'stay') return
    session.logoutConfirmVisible = true
    if (next === 'leave') return leave()
    session.__APP_START_TIME__ = Date.now()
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
