import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/** A main window that has just opened does not report an expired session. */
const startTime = 30_000

interface Options {
  /** Clean-up that runs immediately, before the user answers. */
  stop?: () => void
  /** What to do in a window that has just opened. Some pages detect the expired session themselves. */
  atStart?: 'stay' | 'leave' | 'ask'
}

/**
 * For pages that need a signed-in user: shows a notice when the session expires. `leave` must navigate to the
 * login page even if its own requests fail.
 */
export function useExpiredLogin(leave: () => void, { stop, atStart = 'stay' }: Options = {}): void {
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
      data: { message: t('index.logintimeout'), confirmText: t('common.finishok'), noshadow: true },
      confirm: leave,
    })
  }
  // The next page's own callback is set right after this.
  onScopeDispose(() => {
    session.goLogoutCallback = undefined
    session.logoutConfirmVisible = false
  })
}
