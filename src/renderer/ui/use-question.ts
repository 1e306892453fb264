import { useI18n, type PlainKey } from './i18n'
import { useOwnConfirm } from './use-lumo-confirm'

/** Asks with the usual title and buttons, and runs `confirm` if the teacher agrees. */
export function useQuestion(
  confirmKey: PlainKey = 'common.finishok',
): (message: string, confirm: () => void) => void {
  const { t } = useI18n()
  const ask = useOwnConfirm()
  return (message, confirm) =>
    ask({
      data: {
        title: t('common.prompt'),
        message,
        confirmText: t(confirmKey),
        showCancel: true,
        cancelText: t('common.cancel'),
      },
      confirm,
    })
}
