/*
 * Offers two ways out of teaching. Ending the lesson needs a confirmation; changing to the student
 * view happens at once, unless a screen share or a live stands in the way. Then a dialog with a
 * single button says why, and nothing else changes.
 */
import { useLessonExit } from '@/renderer/features/lesson/lesson-exit'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useStore } from '@/store'
import { refAutoReset } from '@vueuse/core'
import { useRoute } from 'vue-router'
import { useOnAir } from '../common/on-air'

/** Ends the lesson, or leaves it for the student view. */
export function useLeavingActions() {
  const { state, dispatch } = useStore()
  const { endLesson, becomeStudent } = useLessonExit()
  const { t } = useI18n()
  const ask = useOwnConfirm()
  const onAir = useOnAir()

  /** Shows the way back to whoever came from the student view. */
  const visibleTurnTips = refAutoReset(false, 8000)
  // Read once in setup: a later change of the query has no effect. If true, it falls back to false
  // after eight seconds.
  visibleTurnTips.value = useRoute().query.from === 'student'

  function handleVisibleEnd(): void {
    ask({
      data: {
        title: t('index.isendclass'),
        message: t('index.endclasstips'),
        confirmText: t('teacher.endclass'),
        confirmClass: 'del',
        showCancel: true,
        cancelText: t('common.cancel'),
      },
      confirm() {
        // Switches off the local share before the lesson is ended; without one, the meeting is
        // left alone.
        if (state.localSharing) dispatch('changeMeeting', { screen: 0 })
        void endLesson()
      },
    })
  }

  function handleTurnToStudent(): void {
    const refuse = (title: string, message: string, confirmText: string) =>
      ask({ data: { title, message, confirmText, showCancel: false } })

    // Tested first, so if both obstacles exist, only this one is named.
    if (state.meeting.otherscreen)
      refuse(t('common.prompt'), t('teacher.switchafterthesharingends'), t('teacher.iknown'))
    else if (onAir.current === 'live') refuse('', t('teacher.deprivelivestop'), t('common.iknown'))
    else void becomeStudent(true)
  }

  return { visibleTurnTips, handleVisibleEnd, handleTurnToStudent }
}
