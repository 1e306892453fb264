import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useDismissToast, useToast } from '@/renderer/ui/use-toast'

/** Waits for a document, and says so after a second: until it is there, or no longer wanted. */
export function useOpeningNote() {
  const { t } = useI18n()
  const toast = useToast()
  const dismissToast = useDismissToast()
  const { after } = useTimers()

  return async function untilReady<Document>(opening: Promise<Document>, signal: AbortSignal) {
    const cancelNote = after(1000, () => toast({ message: t('common.loadingwait'), duration: 0 }))
    const dismissNote = () => {
      cancelNote()
      dismissToast()
    }
    signal.addEventListener('abort', dismissNote)
    const document = await opening
    signal.removeEventListener('abort', dismissNote)
    if (!signal.aborted) dismissNote()
    return document
  }
}
