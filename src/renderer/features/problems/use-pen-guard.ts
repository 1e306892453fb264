import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'

/** Digital pens answer one problem at a time. The returned function warns and is true while they are busy. */
export function usePenGuard(): () => boolean {
  const { state } = useStore()
  const { t } = useI18n()
  const toast = useToast()

  return () => {
    const isBusy = Boolean(state.lesson?.digitalPen && state.device.currProblem?.id)
    if (isBusy) toast({ message: t('problems.collectFirst'), type: 'warning', duration: 5000 })
    return isBusy
  }
}
