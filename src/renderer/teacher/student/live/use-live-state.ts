import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import { LessonType } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { Id } from '@/shared/records/id'
import type { StreamDefinitions } from '@/shared/records/student'
import { useStore } from '@/store'
import { useMeetingOffer } from '../meeting/use-meeting-offer'
import { useStudentLesson } from '../student-lesson'

const statusTips: Partial<Record<number, PlainKey>> = {
  [-1]: 'student.isconnecting',
  [-2]: 'student.ispoor',
  [-3]: 'student.silentmood',
  [-4]: 'student.switchinglivecontent',
}

/** Keeps the addresses and the status of the teacher's broadcast in the store, for the player. */
export function useLiveState(): void {
  const { state, dispatch } = useStore()
  const { checkin, onMessages, whileInLesson } = useLessonSession()
  const { isLive, liveStatusTips, addNotice } = useStudentLesson()
  const isOffered = useMeetingOffer()
  const { t } = useI18n()
  const { after } = useTimers()
  const isInteractive = () => state.lesson?.type === LessonType.INTERACTIVE
  let cancelReset = () => {}
  /** Of the live; a reply that is older than the last one is out of date. */
  let changes = 0

  function setAddresses(
    { flv, hls = '' }: { flv: string; hls?: string },
    type = state.student.liveType,
  ): void {
    dispatch('student/setLiveurl', { flv, hls })
    dispatch('student/setLiveURL', flv)
    dispatch('student/setLiveType', type)
  }

  function clearDefinitions(): void {
    dispatch('student/setHasDefinition', false)
    dispatch('student/setDefinitionData', null)
    dispatch('student/setCurrDefinition', 0)
  }

  function resetLive(): void {
    dispatch('student/setLiveURL', '')
    dispatch('student/setLiveType', 0)
    dispatch('student/setPlayState', 0)
    clearDefinitions()
  }

  /** Of several definitions, the one before the last is played first. */
  function offerDefinitions({ flv = [], hls = [] }: Partial<StreamDefinitions>): void {
    if (flv.length < 2) return clearDefinitions()
    const chosen = flv.length - 2
    setAddresses({ flv: flv[chosen]!.url, hls: hls[chosen]?.url })
    dispatch('student/setHasDefinition', true)
    dispatch('student/setDefinitionData', { flv, hls, level: flv.map(({ quality }) => quality) })
    dispatch('student/setCurrDefinition', chosen)
  }

  async function getLive(id: Id): Promise<void> {
    const change = changes
    const reply = await whileInLesson(callService('GET', API.student.get_live_info, { live_id: id }))
    if (!reply.ok) {
      console.error('[getLive] exception:%s', reply.message)
      if (reply.isTemporary) after(3000, () => void (change === changes && getLive(id)))
      return
    }
    if (!reply.data || change !== changes) return
    cancelReset()
    // Still the same live, in the definition that the student has chosen.
    const { liveURL } = state.student
    if (liveURL && JSON.stringify(reply.data).includes(JSON.stringify(liveURL))) return
    setAddresses(reply.data, reply.data.type)
    offerDefinitions({ flv: reply.data.adaptiveFlv, hls: reply.data.adaptiveHls })
  }

  function startLive(message: IncomingMessage<'startlive'>): void {
    const { liveid, caster, liveurl, type, streams = {} } = message
    if (liveid) dispatch('student/setLiveId', liveid)
    if (!liveurl || (caster ? checkin.isGuest : isInteractive())) return
    changes++
    cancelReset()
    setAddresses(liveurl, type)
    offerDefinitions(streams)
    if (message.timeline !== false) addNotice('LIVE_ON', message.event)
    isLive.value = Boolean(state.student.liveURL)
  }

  function endLive({ timeline, event }: IncomingMessage<'endlive'>): void {
    if (isInteractive()) return
    if (timeline !== false) addNotice('LIVE_OFF', event)
    stopLive()
  }

  function stopLive(): void {
    changes++
    isLive.value = false
    cancelReset()
    // The player still has a few seconds in its buffer.
    cancelReset = after(3000, resetLive)
  }

  function changeLiveStatusTips({ status, voice }: IncomingMessage<'livestatus'>): void {
    const tip = status === -3 && voice ? 'student.offsilentmood' : statusTips[status]
    if (tip) liveStatusTips.value = t(tip)
    if (status === 1) liveStatusTips.value = ''
    after(5000, () => (liveStatusTips.value = ''))
  }

  onMessages({
    async hello({ liveid, interactive }) {
      changes++
      // After a reconnect the live may be over, or go on at another address.
      if (!liveid) return resetLive()
      dispatch('student/setLiveId', liveid)
      // The lesson's type follows `interactive` only later.
      if (!isOffered(interactive)) await getLive(liveid)
    },
    startlive: startLive,
    updateliveurl({ url, type }) {
      if (!url) return
      changes++
      setAddresses(url, type)
      // They belong to the old address.
      clearDefinitions()
    },
    endlive: endLive,
    // The live's own end may have been missed.
    lessonfinished: stopLive,
    livestatus: changeLiveStatusTips,
  })
}
