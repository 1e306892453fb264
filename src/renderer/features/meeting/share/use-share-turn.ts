import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'

/**
 * Returns a function that runs `next` at once, or asks first if another member shares, and then waits until that share
 * has made room.
 */
export function useShareTurn() {
  const { state } = useStore()
  const { showLoading, send } = useLessonSession()
  const { t } = useI18n()
  const { after } = useTimers()
  const confirm = useOwnConfirm()

  return (next: () => void): void => {
    if (!state.meeting.otherscreen) return next()
    const { uid = 0, sharename = '' } = state.shareInfo ?? {}
    confirm({
      data: {
        title: t('student.tip'),
        message: t('meeting.sharescreenconfirm', { name: sharename }),
        confirmText: t('common.finishok'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm() {
        send('alertothershared', { share_id: uid, replace_user: state.user?.name ?? '' })
        showLoading(3000)
        after(3000, next)
      },
    })
  }
}
