/*
 * Leads the teacher to the meeting page and ends a running meeting after a question. Ending goes
 * through the service first; only a successful reply clears the on-air mark, tells the recorder
 * and reports the end, so a failure leaves the local state as it was.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { reportTeacherClick } from '@/renderer/features/lesson/report-click'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { useQuestion } from '@/renderer/ui/use-question'
import { useOpenPage } from '@/renderer/features/lesson/use-open-page'
import { useOnAir } from '../common/on-air'

/** Opens the Tencent Meeting page, and ends the meeting. */
export function useTxMeet() {
  const { state } = useStore()
  const onAir = useOnAir()
  const { whileInLesson } = useLessonSession()
  const { t } = useI18n()
  const openPage = useOpenPage()
  const toast = useToast()
  const showFailure = useFailureToast()
  const ask = useQuestion()

  function handleCreateTXMeet(): void {
    // Only another kind of broadcast blocks the page. While this meeting itself is on air, its
    // page can still be opened.
    if (onAir.current && onAir.current !== 'tencent')
      return toast({ message: t('teacher.endlivetips'), type: 'warning' })
    openPage({ name: 'txmeet' })
    reportTeacherClick('腾讯会议')
  }

  function handleEndTXMeet(): void {
    if (!state.enableTXMeet) return
    // The question's wording depends on whether a recording runs. `endMeeting` is handed over as
    // the callback, so nothing is ended at this point.
    ask(t(onAir.isRecording ? 'teacher.endtxmeetrecorded' : 'teacher.endtxmeet2'), () => void endMeeting())
    reportTeacherClick('结束会议')
  }

  async function endMeeting(): Promise<void> {
    const reply = await whileInLesson(callService('POST', API.end_meeting))
    if (!reply.ok) {
      console.error('[handleEndTXMeet] exception:%s', reply.message)
      return showFailure(reply)
    }
    // Must stay below the check of the reply, or a refused end would let another broadcast start
    // beside the meeting.
    onAir.setElsewhere('tencent', false)
    // A live may start now, before the lesson's socket tells of the end.
    eventBus.emit('TXMEET_RECORDER', { command: 'RequestEnd' })
    toast({ message: t('teacher.meetingover'), type: 'success' })
    reportTeacherClick('会议已结束')
  }

  return { handleCreateTXMeet, handleEndTXMeet }
}
