import { LessonAllStatus, MeetingMode } from '@/shared/constants'
import { useStore } from '@/store'

/** Opens the full-window layout that shows what matters now. */
export function expandMeeting(): void {
  const { state, dispatch } = useStore()
  dispatch('setMeetingLayout', state.meeting.otherscreen ? MeetingMode.SPEAKER : MeetingMode.JIUGONGGE)
}

/** Leaves the layouts that fill the window, for what opens over the lesson. */
export function foldMeeting(): void {
  const { state, dispatch } = useStore()
  if (state.meetingLayout !== MeetingMode.SPEAKER && state.meetingLayout !== MeetingMode.JIUGONGGE) return
  const showsSlides = state.visibleAddin || state.fullscreen
  dispatch('setMeetingLayout', showsSlides ? MeetingMode.ACTIVE : restingLayout(state))
}

interface LessonView {
  visibleAddin: boolean
  visibleLesson: boolean
  lessonStatus: LessonAllStatus
  localSharing: boolean
}

/** Without slides, everybody stands in the lesson's window, unless the class sees the screen through it. */
export const restingLayout = ({ localSharing }: { localSharing: boolean }): MeetingMode =>
  localSharing ? MeetingMode.ACTIVE : MeetingMode.DEFAULT

/** The layout that leaves visible whatever is behind the meeting. */
export function foldedLayout(view: LessonView): MeetingMode {
  if (view.visibleAddin) return MeetingMode.ACTIVE
  if (view.visibleLesson)
    return view.lessonStatus === LessonAllStatus.canStartLesson ? MeetingMode.DEFAULT : MeetingMode.ACTIVE
  return restingLayout(view)
}
