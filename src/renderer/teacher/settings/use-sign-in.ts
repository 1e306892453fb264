import { bridge } from '@/renderer/common/bridge'
import { indexIpc } from '@/renderer/common/index-ipc'
import { useI18n } from '@/renderer/ui/i18n'
import { useLumoConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { useExpiredLogin } from '../common/use-expired-login'

/** Opens the login page in the main window, on request or after the session has expired. */
export function useSignIn() {
  const { t } = useI18n()
  const { state, dispatch } = useStore()
  const confirm = useLumoConfirm()

  function leave(): void {
    bridge.send('login-win-show')
    // The add-in keeps that window in front of its own.
    dispatch('sendAddinMsg', { op: 'login', hwnd: state.handle })
    indexIpc.closeSetting()
  }

  useExpiredLogin(leave, { atStart: 'ask' })

  /** A signed-out user tries to change a per-teacher setting. */
  function needLoginConfirm(): void {
    confirm({
      data: {
        title: t('common.prompt'),
        message: t('index.isgologintips'),
        confirmText: t('common.shi'),
        cancelText: t('common.fou'),
        showCancel: true,
        noshadow: true,
      },
      confirm: leave,
    })
  }

  return { needLoginConfirm }
}
