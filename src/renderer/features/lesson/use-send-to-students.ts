import { API } from '@/renderer/common/api'
import { callService, unwrap, type CallFailure } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useDismissToast, useToast } from '@/renderer/ui/use-toast'

/**
 * Returns a function that shows the class a picture, once `upload` has resolved to its address. The teacher is told how
 * that goes, and the result is whether the class has it. `quietly`: the page has its own sign while the teacher waits.
 */
export function useSendToStudents({ quietly = false } = {}) {
  const { t } = useI18n()
  const toast = useToast()
  const dismissToast = useDismissToast()
  const showFailure = useFailureToast()

  return async function sendToStudents(upload: () => Promise<string>): Promise<boolean> {
    if (!quietly) toast({ message: t('AI.Sharing'), duration: 0 })
    try {
      unwrap(await callService('POST', API.teacher.share_screenshot, { url: await upload() }))
      toast({ message: t('teacher.sendsuccess'), type: 'success', duration: 2000 })
      return true
    } catch (error) {
      console.error('share_screenshot:', (error as Error).message)
      dismissToast()
      showFailure(error as CallFailure, t('teacher.sendfail'))
      return false
    }
  }
}
