import type { CallFailure } from '@/renderer/common/call-service'
import { useI18n } from './i18n'
import { useToast } from './use-toast'

/**
 * Tells the user that a call which a button has started has failed: in the service's own words, or else with `text`.
 * Shows nothing after a cancelled call, or if the sign-in has expired, which the user is told elsewhere.
 */
export function useFailureToast(): (failure: CallFailure, text?: string) => void {
  const { t } = useI18n()
  const toast = useToast()
  return ({ reason, msg }, text = t('index.networkerrtips')) => {
    if (reason === 'signed-out' || reason === 'cancelled') return
    toast({ message: msg || text, type: 'error' })
  }
}
