/*
 * Keeps the list of accounts and the current one, and tells the page about changes through `post`.
 * Both a new list and a confirmed choice lead to `offerRecording`, which sends recording facts for
 * free accounts only.
 */
import { bridge } from '@/renderer/common/bridge'
import { getScreenSources } from '@/renderer/features/tencent-meeting/screen-sources'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { isFreeAccount, type MeetingAccount, type ToMeetingPage } from '@/shared/tencent-meeting'
import { shallowRef } from 'vue'

/** The teacher's linked meeting accounts, as the meeting page lists them. */
export function useMeetingAccounts(post: (message: ToMeetingPage) => void) {
  const { t } = useI18n()
  const confirm = useOwnConfirm()
  const bindList = shallowRef<MeetingAccount[]>([])
  const account = shallowRef<MeetingAccount>()

  function setBindList(list: unknown): void {
    // Anything but an array counts as no accounts, and empty entries are dropped.
    bindList.value = Array.isArray(list) ? (list as MeetingAccount[]).filter(Boolean) : []
    // A new list resets the choice to its first account, or to undefined if it is empty.
    account.value = bindList.value[0]
    offerRecording(account.value)
  }

  function chooseAccount(chosen: MeetingAccount): void {
    // The choice shows at once, but the page hears of it only after the confirmation.
    account.value = chosen
    confirm({
      data: {
        title: t('common.prompt'),
        message: t('teacher.switchaccounttips'),
        confirmText: t('common.confirm'),
        showCancel: false,
      },
      confirm() {
        post({ op: 'switchaccount', data: chosen })
        offerRecording(chosen)
      },
    })
  }

  /** With these facts the page decides whether this computer can record, and lets the teacher choose a screen. */
  function offerRecording(current: MeetingAccount | undefined): void {
    if (!current || !isFreeAccount(current)) return
    const failed = (error: unknown) => console.error('[offerRecording] exception:%s', error)
    // The three requests run side by side, so their messages may arrive in any order and one
    // failure does not hold back the others.
    bridge.invoke('get-system-info').then(data => post({ op: 'system', data }), failed)
    bridge
      .invoke('check-media-access-permission', { type: 'screen' })
      .then(auth => post({ op: 'screenpermission', data: { auth } }), failed)
    void getScreenSources().then(data => data.length > 0 && post({ op: 'screensources', data }))
  }

  return { bindList, account, setBindList, chooseAccount }
}
