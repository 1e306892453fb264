/*
 * Puts a permission check before the shared meeting controls. Microphone and camera requests reach
 * `controls` or end in a warning toast, judged by the store's meeting state at the moment of the
 * call. Ending a share needs no permission and goes to the store alone.
 */
import { useMeetingControls } from '@/renderer/features/meeting/lifecycle/use-meeting-controls'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { MeetingMode } from '@/shared/constants'
import { useStore } from '@/store'
import { bansCamera, bansMicrophone, hasShareScreenPerm } from '@/renderer/features/meeting/rights'

/** The student's microphone, camera and share, within what the teacher allows. Switching off is always allowed. */
export function useMeetingSwitches() {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const controls = useMeetingControls('/stusharingoptions')

  function handleSetAudio(): void {
    // While the microphone is on, the ban isn't even looked at, so a student banned in mid-speech
    // can still mute.
    if (state.meeting.audio || !bansMicrophone(state.meeting.bandevice)) controls.handleSetAudio()
    else toast({ message: t('student.bannedspeaking'), type: 'warning' })
  }

  function handleSetVideo(): void {
    if (state.meeting.video || !bansCamera(state.meeting.bandevice)) controls.handleSetVideo()
    else toast({ message: t('student.bannedvideo'), type: 'warning' })
  }

  // Without the permission nothing happens, and no message appears.
  function handleShareScreen(): void {
    if (hasShareScreenPerm()) controls.handleShareScreen()
  }

  function handleEndShare(): void {
    dispatch('changeMeeting', { screen: 0 })
    dispatch('setMeetingLayout', MeetingMode.ACTIVE)
  }

  return { handleSetAudio, handleSetVideo, handleShareScreen, handleEndShare }
}
