/*
 * Gathers the menu's handlers, which act through the store, the lesson session or a message.
 * Showing submissions changes the side panel and then the meeting layout. Asking for the
 * presenter's role sends a single session message, and its reply isn't awaited here.
 */
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { MeetingMode, teaches } from '@/shared/constants'
import { useStore } from '@/store'
import { computed } from 'vue'

/** What the "More" menu does, in either form of the student's bar. */
export function useStudentActions() {
  const { t } = useI18n()
  const { state, dispatch } = useStore()
  const { send } = useLessonSession()
  const confirm = useOwnConfirm()
  const toast = useToast()

  const canDeprive = computed(() => teaches(state.role))

  function handleVisibleSubmission(): void {
    dispatch('student/setRightType', 'tougao')
    dispatch('setMeetingLayout', MeetingMode.DEFAULT)
  }

  /** Asks who presents; the lesson page takes the reply from there. */
  function handleDeprive(): void {
    // The order decides which reason the student sees: another person's running share is reported
    // before a cloned lesson. `detectlesson` goes out only if neither applies.
    if (state.meeting.otherscreen) {
      const message = t('student.switchafterthesharingends')
      confirm({
        data: { title: t('common.prompt'), message, confirmText: t('teacher.iknown'), showCancel: false },
      })
    } else if (state.lesson?.clone) {
      toast({ message: t('common.clonenosupported'), type: 'warning', duration: 3000 })
    } else {
      send('detectlesson')
    }
  }

  return { canDeprive, handleVisibleSubmission, handleDeprive }
}
