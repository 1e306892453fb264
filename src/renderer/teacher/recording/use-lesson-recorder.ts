import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { LessonType, ReservationType } from '@/shared/constants'
import type { PushUrlRequest } from '@/shared/endpoints/recordings'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'
import { LessonRecorder } from './lesson-recorder'
import { writeStored } from './stored'

async function getOSSPushUrl(request: PushUrlRequest): Promise<string | undefined> {
  const reply = await callService('POST', API.teacher.create_oss_push_url, request)
  if (!reply.ok) console.error('[getOSSPushUrl] error:%s', reply.message)
  return reply.data?.pushUrl
}

/** Runs the lesson's recorder by the commands of the bus topic `TXMEET_RECORDER`. */
export function useLessonRecorder() {
  const { lessonId, onLeave, onEnded, whileInLesson } = useLessonSession()
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  let lessonRecorder: LessonRecorder | undefined
  /** Counts starts and ends, so that a late push address starts nothing. */
  let turn = 0

  /** Tries again after the recording has given up. Undefined if nothing is to be recorded. */
  let resume: (() => void) | undefined

  function giveUp(message = t('teacher.RecordingBrokeOff')): void {
    dispatch('setHasRecordingStopped', true)
    toast({ message, type: 'warning', duration: 3000 })
  }

  function recover(): void {
    if (!lessonRecorder) return
    writeStored('LessonRecorder', lessonRecorder.options)
    lessonRecorder.recover()
  }

  /** Only a press goes on, and neither a reconnect nor a restart. */
  function endAfterSleep(): void {
    if (!resume) return
    turn++
    void lessonRecorder?.stopRecorder()
    giveUp(t('teacher.RecordingEndedBySleep'))
  }

  /** On entering a lesson that was recorded before the sleep. */
  function offerRecording(sourceId: string): void {
    if (resume) return
    resume = () => initLessonRecorder(sourceId)
    giveUp(t('teacher.RecordingEndedBySleep'))
  }

  async function stopRecorder(): Promise<void> {
    turn++
    dispatch('setHasRecordingStopped', false)
    const stopping = lessonRecorder
    lessonRecorder = resume = undefined
    await stopping?.stopRecorder()
  }

  function initLessonRecorder(sourceId: string): void {
    const recording = { lessonId: lessonId.value, sourceId }
    lessonRecorder = new LessonRecorder(recording)
    resume = recover
    lessonRecorder.initRecorder()
    writeStored('LessonRecorder', recording)
  }

  async function startRecording(sourceId: string, request: PushUrlRequest): Promise<void> {
    const stopped = stopRecorder()
    const mine = turn
    resume = () => void startRecording(sourceId, request)
    const pushUrl = await whileInLesson(getOSSPushUrl(request))
    await stopped
    const isKept =
      pushUrl && (await bridge.invoke('recorder-keep-address', { lessonId: lessonId.value, pushUrl }))
    if (mine !== turn) return
    if (isKept) initLessonRecorder(sourceId)
    else giveUp()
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
        return initReservationLessonRecorder(message.val.sourceId)
      case 'Recovery':
        if (message.val.sleptLong) return offerRecording(message.val.sourceId)
        dispatch('setHasRecordingStopped', false)
        return lessonRecorder ? lessonRecorder.recover() : initLessonRecorder(message.val.sourceId)
      case 'Resume':
        dispatch('setHasRecordingStopped', false)
        return resume?.()
      case 'RequestEnd':
        return Promise.all([resume && forgetRecording(), stopRecorder()])
      case 'Start':
        return changeLesson({ type: LessonType.RECORDING })
      case 'End':
        // A live may have begun meanwhile.
        return state.lesson?.type === LessonType.RECORDING
          ? changeLesson({ type: LessonType['ON-CAMPUS'] })
          : undefined
      case 'ERROR':
        return giveUp()
    }
  }

  const unsubscribe = eventBus.on('TXMEET_RECORDER', message => {
    execCommandForRecorder(message).catch(error => console.error('[recorder] exception:%s', error))
  })
  onScopeDispose(bridge.on('system-resumed', ({ sleptLong }) => sleptLong && endAfterSleep()))
  onLeave(async reason => {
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
