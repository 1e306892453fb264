import { bridge } from '@/renderer/common/bridge'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { onBeforeUnmount } from 'vue'
import { useRouter } from 'vue-router'

/** A window that was just opened finds out that nobody is signed in: no reason to tell him that it ended. */
const startTime = 30_000

/** When the service ends the sign-in during the lesson, the page leaves it and leads to the login page. */
export function useExpiredSignIn(beforeExit: () => Promise<void>): void {
  const { t } = useI18n()
  const { dispatch } = useStore()
  const router = useRouter()
  const confirm = useOwnConfirm()

  function goLogin(): void {
    void router.replace('/login')
    bridge.send('teacher-end-lesson')
  }

  session.goLogoutCallback = () => {
    if (session.logoutConfirmVisible) return
    session.logoutConfirmVisible = true
    dispatch('setUser', null)
    void beforeExit()
    if (Date.now() - session.__APP_START_TIME__ <= startTime) return goLogin()
    session.__APP_START_TIME__ = Date.now()
    confirm({
      data: { message: t('index.logintimeout'), confirmText: t('common.finishok'), noshadow: true },
      confirm: goLogin,
    })
  }
  onBeforeUnmount(() => {
    session.goLogoutCallback = undefined
    session.logoutConfirmVisible = false
  })
}
