import { useTimers } from '@/renderer/common/use-timers'
import { MeetingMode } from '@/shared/constants'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'

/** Clears what covers the lesson page, before a tool opens. */
export function useMainPage() {
  const { state, dispatch } = useStore()
  const router = useRouter()
  const { after } = useTimers()
  let cancelBack = () => {}

  /** Leaves the meeting layouts that fill the window. */
  function handleResetMode(): void {
    if (state.meetingLayout !== MeetingMode.SPEAKER && state.meetingLayout !== MeetingMode.JIUGONGGE) return
    dispatch(
      'setMeetingLayout',
      state.visibleAddin || state.fullscreen ? MeetingMode.ACTIVE : MeetingMode.DEFAULT,
    )
  }

  function backToMainPage(): void {
    handleResetMode()
    // One step too many would leave the lesson.
    cancelBack()
    cancelBack = after(100, () => router.currentRoute.value.name !== 'teacher' && router.back())
  }

  return { handleResetMode, backToMainPage }
}
