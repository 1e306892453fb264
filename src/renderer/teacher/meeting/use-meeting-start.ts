/*
 * Brings the teacher's meeting on air by two paths. A command or the route's query asks the
 * service to start one, while a `hello` that reports a running meeting joins it without a request.
 * Both paths reserve the air with `onAir.start`, confirm it with `onAir.begin` and end in
 * `openMeeting`. The order matters, because the air can be given up or taken by something else
 * while the service is still answering.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { chooseEngine } from '@/renderer/features/meeting/lifecycle/engine-choice'
import { requestEndInteractive } from '@/renderer/features/meeting/lifecycle/meeting-calls'
import { provideLessonCommands } from '@/renderer/features/presenter/lesson-commands'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { InteractiveStatus, MeetingMode } from '@/shared/constants'
import type { Meeting } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { useRoute } from 'vue-router'
import { useOnAir } from '../common/on-air'

/** How long the overlay and the bar give the engine to enter the room. */
const startTime = 3000

/** Makes the lesson interactive: when the teacher asks, or when its meeting is already running. */
export function useMeetingStart(): void {
  const { state, dispatch } = useStore()
  const onAir = useOnAir()
  const { checkin, onReady, onMessages, whileInLesson, showLoading, visibleLoading } = useLessonSession()
  const { isInteractive } = useLessonView()
  const { t } = useI18n()
  const { after } = useTimers()
  const toast = useToast()
  const { query } = useRoute()

  // Runs `startTime` after the opening and marks the meeting as joined if nothing else has done
  // so, provided the lesson is still interactive.
  function checkMeetingJoined(): void {
    if (isInteractive.value && !state.meeting.joined) dispatch('changeMeeting', { joined: true })
  }

  function openMeeting(): void {
    dispatch('changeMeeting', { status: InteractiveStatus.START })
    // With slides or fullscreen in use, the meeting opens in the active layout instead of the
    // default one.
    const showsSlides = state.visibleAddin || state.fullscreen
    dispatch('setMeetingLayout', showsSlides ? MeetingMode.ACTIVE : MeetingMode.DEFAULT)
    after(startTime, checkMeetingJoined)
  }

  /** The start's reply can be lost with the connection. The hello after that tells whether the meeting runs. */
  let answerStart = (_reply: { data: Partial<Meeting> }) => {}

  async function enableInteractive(): Promise<void> {
    // A refusal ends the attempt before any request goes out.
    if (!onAir.start('meeting')) return
    showLoading(10_000, t('teacher.livestarting'))
    // Whichever comes first settles the start: the service's reply, or the `hello` handler calling
    // `answerStart`. Each start puts its own `resolve` there, and before the first one the
    // function does nothing.
    const { data } = await whileInLesson(
      Promise.race([
        callService('POST', API.start_interactive, { provider: 2 }, { params: { allowInteractive: 1 } }),
        new Promise<{ data: Partial<Meeting> }>(resolve => (answerStart = resolve)),
      ]),
    )
    // An empty object passes this check, so the `{ data: {} }` from a `hello` counts as success.
    // On failure the reservation has to be released, or it would block the next attempt.
    if (!data) {
      onAir.end('starting meeting')
      visibleLoading.value = false
      toast({ message: t('teacher.livestartfailed'), type: 'error', duration: 3000 })
      return
    }
    // The start was given up during the wait and the air is no longer free for it. The service
    // does have a meeting by now, so it is told to end it.
    if (!onAir.begin('meeting')) return void requestEndInteractive()
    chooseEngine(data.provider)
    dispatch('changeMeeting', data)
    openMeeting()
    // Lasts as long as the timer that `openMeeting` has just set.
    showLoading(startTime, t('teacher.livestarting'))
  }

  /** A hello also follows every reconnect. */
  function joinMeeting(): void {
    // Also returns while a start is pending, which then finishes in `enableInteractive`. A
    // reconnect during a running meeting changes nothing.
    if (onAir.current) return
    onAir.start('meeting')
    onAir.begin('meeting')
    openMeeting()
    toast({ message: t('teacher.onlineinteractiveon'), type: 'success' })
  }

  provideLessonCommands({ enableInteractive: () => void enableInteractive() })
  onReady(() => void (query['type'] === 'interactive' && enableInteractive()))
  onMessages({
    hello({ interactive }) {
      // Settles a waiting start. If none is waiting, `joinMeeting` below does the work.
      if (interactive) answerStart({ data: {} })
      if (interactive || (state.lesson?.hasLiveCaster && checkin.isGuest)) joinMeeting()
    },
  })
}
