/*
 * Reduces the confirm dialog to a dictionary key and the action to run on confirmation.
 */
import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'

/** Asks a question of the dictionary, with "confirm" and "cancel". */
export function useQuestion(): (question: PlainKey, confirm: () => void) => void {
  const { t } = useI18n()
  const open = useOwnConfirm()
  // No cancel handler is passed on, so cancelling runs nothing of the caller's.
  return (question, confirm) =>
    open({
      data: {
        title: t('common.prompt'),
        message: t(question),
        confirmText: t('common.confirm'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm,
    })
}
