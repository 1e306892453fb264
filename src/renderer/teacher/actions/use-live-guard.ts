import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { computed, ref } from 'vue'

/** A lesson has one kind of broadcast at a time. */
export function useLiveGuard() {
  const { state } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const isBlocked = computed(() => state.enableTXMeet || state.enablePushUrlLive)

  /** Whether a live or a meeting may start. If not, tells the teacher what to end first. */
  function mayStart(): boolean {
    if (!isBlocked.value) return true
    toast({
      message: t(state.enableTXMeet ? 'teacher.endtxmeettips' : 'teacher.endpushurltip'),
      type: 'warning',
    })
    return false
  }

  return {
    isBlocked,
    mayStart,
    /** A live or a meeting is being started. */
    requestPending: ref(false),
  }
}

export type LiveGuard = ReturnType<typeof useLiveGuard>
