import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { serviceNow } from '@/renderer/common/service-time'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { ReservationType } from '@/shared/constants'
import type { PushUrlRequest } from '@/shared/endpoints/recordings'
import { useStore } from '@/store'
import { until } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { useOnAir } from '../common/on-air'
import { LessonRecorder } from './lesson-recorder'
import { writeStored } from './stored'

/** Long enough to start the computer again, or to carry it to the next room. */
const shortBreak = 180_000

async function getOSSPushUrl(request: PushUrlRequest): Promise<string | undefined> {
  const reply = await callService('POST', API.teacher.create_oss_push_url, request)
  if (!reply.ok) console.error('[getOSSPushUrl] error:%s', reply.message)
  return reply.data?.pushUrl
}

/** Runs the lesson's recorder by the commands of the bus topic `TXMEET_RECORDER`. */
export function useLessonRecorder() {
  const { lessonId, onEnded, whileInLesson } = useLessonSession()
  const { state, dispatch } = useStore()
  const onAir = useOnAir()
  const { t } = useI18n()
  const toast = useToast()
  /** Records, or tries to again by itself. */
  let lessonRecorder: LessonRecorder | undefined
  /** Counts starts and ends, so that a late push address starts nothing. */
  let turn = 0
  /** What the teacher's press does once the recording has given up. Undefined if nothing is to be recorded. */
  let resume: (() => void) | undefined

  function giveUp(message = t('teacher.RecordingBrokeOff')): void {
    dispatch('setHasRecordingStopped', true)
    toast({ message, type: 'warning', duration: 3000 })
  }

  /** Whoever is at the computer after a long break may be at home. So only a press goes on, and no reconnect or restart. */
  function offerRecording(again: () => void): void {
    if (lessonRecorder) writeStored('LessonRecorder', { ...lessonRecorder.options, recordedAt: 0 })
    void stopRecorder()
    resume = again
    giveUp(t('teacher.RecordingHasStopped'))
  }

  /** After a short break it goes on by itself. */
  function continueRecording(again: () => void, recordedAt: number): void {
    resume = again
    if (onAir.isHidden) void pauseWhileHidden(recordedAt)
    else if (serviceNow() - recordedAt < shortBreak) again()
    else offerRecording(again)
  }

  async function stopRecorder(): Promise<void> {
    turn++
    dispatch('setHasRecordingStopped', false)
    const stopping = lessonRecorder
    lessonRecorder = resume = undefined
    await stopping?.stopRecorder()
  }

  function initLessonRecorder(sourceId: string): void {
    const recorder = (lessonRecorder = new LessonRecorder({ lessonId: lessonId.value, sourceId }))
    resume = () => (lessonRecorder = recorder).recover()
    recorder.initRecorder()
  }

  async function startRecording(sourceId: string, request: PushUrlRequest): Promise<void> {
    const stopped = stopRecorder()
    const mine = turn
    resume = () => void startRecording(sourceId, request)
    // The meeting's page may answer once the window has been closed.
    if (onAir.isHidden) return pauseWhileHidden()
    const pushUrl = await whileInLesson(getOSSPushUrl(request))
    await stopped
    const isKept =
      pushUrl && (await bridge.invoke('recorder-keep-address', { lessonId: lessonId.value, pushUrl }))
    if (mine !== turn) return
    if (!isKept) return giveUp()
    writeStored('LessonRecorder', { lessonId: lessonId.value, sourceId, recordedAt: serviceNow() })
    initLessonRecorder(sourceId)
  }

  const initReservationLessonRecorder = (sourceId: string) =>
    startRecording(sourceId, { reservationType: ReservationType.MEETING })

  async function forgetRecording(): Promise<void> {
    localStorage.removeItem('LessonRecorder')
    await bridge.invoke('recorder-forget-address')
  }

  async function execCommandForRecorder(message: BusMessages['TXMEET_RECORDER']): Promise<unknown> {
    switch (message.command) {
      case 'RequestStart': {
        const { sourceId, meetingId } = message.val
        return startRecording(sourceId, { reservationType: ReservationType.NONE, meetingId })
      }
      case 'ReservationStart':
        // The question may be answered after the meeting.
        return state.enableTXMeet && initReservationLessonRecorder(message.val.sourceId)
      case 'Recovery': {
        if (lessonRecorder) {
          dispatch('setHasRecordingStopped', false)
          return lessonRecorder.recover()
        }
        // It waits for its push address or for the teacher's press.
        if (resume) return
        const { sourceId, recordedAt } = message.val
        return continueRecording(() => initLessonRecorder(sourceId), recordedAt)
      }
      case 'Resume':
        dispatch('setHasRecordingStopped', false)
        resume?.()
        // Before the capture, which starts in a moment.
        return lessonRecorder?.replaceLostDisplay()
      case 'RequestEnd':
        return Promise.all([resume && forgetRecording(), stopRecorder()])
      case 'Start':
        onAir.isRecording = true
        return
      case 'End':
        onAir.isRecording = false
        return
      case 'ERROR':
        return giveUp()
    }
  }

  const unsubscribe = eventBus.on('TXMEET_RECORDER', message => {
    execCommandForRecorder(message).catch(error => console.error('[recorder] exception:%s', error))
  })
  /** A window that looks closed records nothing until it is back. */
  async function pauseWhileHidden(recordedAt = serviceNow()): Promise<void> {
    const again = resume
    // One that has been given up still waits for the teacher's press.
    if (state.hasRecordingStopped) recordedAt = 0
    const stopped = stopRecorder()
    resume = again
    const mine = turn
    void until(() => onAir.isHidden)
      .toBe(false)
      .then(() => mine === turn && again && continueRecording(again, recordedAt))
    await stopped
  }

  onAir.onEnd(async reason => {
    if (reason === 'slept') return resume && offerRecording(resume)
    if (reason === 'hidden') return pauseWhileHidden()
    await stopRecorder()
    if (reason === 'finished') await forgetRecording()
  })
  // An end that the service refuses leaves a lesson whose recording can go on.
  onEnded(forgetRecording)
  onScopeDispose(() => {
    unsubscribe()
    void stopRecorder()
  })
}
