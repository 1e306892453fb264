import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { chooseEngine } from '@/renderer/features/meeting/lifecycle/engine-choice'
import { requestEndInteractive } from '@/renderer/features/meeting/lifecycle/meeting-calls'
import { provideLessonCommands } from '@/renderer/features/presenter/lesson-commands'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { InteractiveStatus, LessonType, LiveStatus, MeetingMode } from '@/shared/constants'
import { useStore } from '@/store'
import { useRoute } from 'vue-router'

/** How long the overlay and the bar give the engine to enter the room. */
const startTime = 3000

/** Makes the lesson interactive: when the teacher asks, or when its meeting is already running. */
export function useMeetingStart(): void {
  const { state, dispatch } = useStore()
  const { checkin, onReady, onMessages, whileInLesson, showLoading, visibleLoading } = useLessonSession()
  const { isInteractive } = useLessonView()
  const { t } = useI18n()
  const { after } = useTimers()
  const toast = useToast()
  const { query } = useRoute()

  function checkMeetingJoined(): void {
    if (isInteractive.value && !state.meeting.joined) dispatch('changeMeeting', { joined: true })
  }

  /** Over a live, the meeting would take its controls away while it goes on. */
  const hasLive = () => state.live.liveParams.liveStatus === LiveStatus.LIVING || state.enablePushUrlLive

  function openMeeting(): void {
    dispatch('changeMeeting', { status: InteractiveStatus.START })
    void changeLesson({ type: LessonType.INTERACTIVE })
    const showsSlides = state.visibleAddin || state.fullscreen
    dispatch('setMeetingLayout', showsSlides ? MeetingMode.ACTIVE : MeetingMode.DEFAULT)
    after(startTime, checkMeetingJoined)
  }

  async function enableInteractive(): Promise<void> {
    showLoading(10_000, t('teacher.livestarting'))
    const { data } = await whileInLesson(
      callService('POST', API.start_interactive, { provider: 2 }, { params: { allowInteractive: 1 } }),
    )
    if (!data) {
      visibleLoading.value = false
      toast({ message: t('teacher.livestartfailed'), type: 'error', duration: 3000 })
      return
    }
    // The teacher has started it while the answer was on its way.
    if (hasLive()) return void requestEndInteractive()
    chooseEngine(data.provider)
    dispatch('changeMeeting', data)
    openMeeting()
    showLoading(startTime, t('teacher.livestarting'))
  }

  function joinMeeting(): void {
    // A hello also follows every reconnect.
    if (hasLive() || (isInteractive.value && state.meeting.joined)) return
    openMeeting()
    toast({ message: t('teacher.onlineinteractiveon'), type: 'success' })
  }

  provideLessonCommands({ enableInteractive: () => void enableInteractive() })
  onReady(() => void (query['type'] === 'interactive' && enableInteractive()))
  onMessages({
    hello({ interactive }) {
      if (interactive || (state.lesson?.hasLiveCaster && checkin.isGuest)) joinMeeting()
    },
  })
}
