/*
 * Gives a component the handlers and dialog flags for starting, setting up and ending an
 * interactive meeting. What the meeting is like lives in the store and is changed by dispatches,
 * while starting it, ending it and stopping a share are left to commands that `lessonCommand`
 * looks up at the moment of the call. Such a command may be absent, so each call of one is
 * optional.
 */
import { useTimers } from '@/renderer/common/use-timers'
import { meetingDevices } from '@/renderer/features/actions-bar/meeting-devices'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { useMeetingControls } from '@/renderer/features/meeting/lifecycle/use-meeting-controls'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { useI18n } from '@/renderer/ui/i18n'
import { InteractiveStatus, MeetingMode, teaches } from '@/shared/constants'
import type { Meeting } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { whenever } from '@vueuse/core'
import { ref } from 'vue'
import { useOnAir } from '../common/on-air'
import { useQuestion } from '@/renderer/ui/use-question'

/** Starts and ends the interactive meeting, and switches its devices and the screen share. */
export function useMeetingActions() {
  const { mayStart } = useOnAir()
  const { state, dispatch } = useStore()
  const { showLoadingDuring } = useLessonSession()
  const { isInteractive } = useLessonView()
  const { t } = useI18n()
  const { after } = useTimers()
  const ask = useQuestion()
  const visibleInteractiveStart = ref(false)
  const visibleSetting = ref(false)
  const settingTab = ref<1 | 2>(1)
  /** The start dialog, while it is shown. */
  let livePreview: { init?: () => void } | null = null

  const changeMeeting = (changes: Partial<Meeting>) => dispatch('changeMeeting', changes)

  // The source yields the devices only when both conditions hold, so either may come first.
  // `immediate` covers a meeting that is already on at setup.
  whenever(
    () => isInteractive.value && meetingDevices.value,
    devices => devices.initDevices(),
    { immediate: true },
  )

  function handleVisibleInteractiveStart(): void {
    // `mayStart` is asked only on opening, so a dialog that is shown can be closed whatever the
    // answer would be.
    if (!visibleInteractiveStart.value && !mayStart()) return
    visibleInteractiveStart.value = !visibleInteractiveStart.value
  }

  async function endMeeting(): Promise<void> {
    const endInteractive = lessonCommand('endInteractive')
    // Without a command the meeting is marked as ended right here, and the wait below has nothing
    // to wait for.
    if (!endInteractive) changeMeeting({ status: InteractiveStatus.END })
    await showLoadingDuring(Promise.resolve(endInteractive?.()), t('teacher.endinglive'))
    // If it goes on, the default layout would cover the slides.
    if (!isInteractive.value) dispatch('setMeetingLayout', MeetingMode.DEFAULT)
  }

  function handleSet(tab: 1 | 2 = 1): void {
    settingTab.value = tab
    visibleSetting.value = true
  }

  function handleClosedSetting(): void {
    visibleSetting.value = false
    // The settings had taken over the devices of the start dialog's preview.
    after(500, () => livePreview?.init?.())
  }

  function handleEndShare(): void {
    changeMeeting({ screen: 0 })
    if (!teaches(state.role)) return dispatch('setMeetingLayout', MeetingMode.ACTIVE)
    if (!state.visibleAddin && !state.visibleLesson) dispatch('setMeetingLayout', MeetingMode.DEFAULT)
    // `localSharing` is read after the half second, so a share that has stopped by then is not
    // ended again.
    after(500, () => state.localSharing && lessonCommand('endShare')?.())
  }

  return {
    visibleInteractiveStart,
    visibleSetting,
    settingTab,
    // Passing null forgets the dialog, and the delayed `init` of `handleClosedSetting` then does
    // nothing.
    setLivePreview: (dialog: object | null) => void (livePreview = dialog),
    handleVisibleInteractiveStart,
    handleStartMeeting: () => lessonCommand('enableInteractive')?.(),
    handleEndMeeting: () => ask(t('teacher.sureendinteractive'), endMeeting),
    ...useMeetingControls('/sharingoptions'),
    handleSet,
    handleClosedSetting,
    handleEndShare,
  }
}
