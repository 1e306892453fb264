import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'

/** Asks whether to close the director although its class may still be in the lesson. With `mayStay` it can stay open. */
export function useUnendedQuestion(mayStay = false): (retry: () => void, closeAnyway: () => void) => void {
  const { t } = useI18n()
  const ask = useOwnConfirm()
  return (confirm, cancel) =>
    ask({
      data: {
        title: t('common.prompt'),
        message: t('director.EndFailed'),
        confirmText: t('common.retry'),
        showCancel: true,
        cancelText: t('director.CloseAnyway'),
        showClose: mayStay,
      },
      confirm,
      cancel,
    })
}
