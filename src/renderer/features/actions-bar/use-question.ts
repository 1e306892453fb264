import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'

/** Asks with the usual title and buttons, and runs `confirm` if the teacher agrees. */
export function useQuestion(): (message: string, confirm: () => void) => void {
  const { t } = useI18n()
  const ask = useOwnConfirm()
  return (message, confirm) =>
    ask({
      data: {
        title: t('common.prompt'),
        message,
        confirmText: t('common.finishok'),
        showCancel: true,
        cancelText: t('common.cancel'),
      },
      confirm,
    })
}
