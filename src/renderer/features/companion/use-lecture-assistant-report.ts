/*
 * Collects the ids and times of a lesson's companion and sends them as usage events through
 * `trackReporter`. The state lives in the closure of each call, so two users of the composable
 * share nothing. Ids are set as they become known and are read when an event is sent. Voice input
 * and reading aloud are reported in steps: start, end, then the report, which clears the values
 * for the next round. The heartbeat runs on a timer that ends with the Vue scope.
 */
import { AgentCategory, AgentReportEvent, ReportEntrance } from '@/shared/ai-constants'
import type { TTSAudioPlayConfig } from '@/shared/records/ai'
import type { Id } from '@/shared/records/id'
import { onScopeDispose, ref } from 'vue'
import { trackReporter } from '@/renderer/common/track-reporter'
import { ulid } from '@/renderer/common/ulid'

/**
 * Both the timer's period and the interval that a beat reports by default.
 */
const heartBeatSeconds = 30

interface LessonIds {
  lessonId?: Id
  universityId?: Id
  classroomId?: Id
}

type SpokenRecord = TTSAudioPlayConfig['playRecord']

/** Usage reports of the lecture companion. */
export function useLectureAssistantReport({
  category = AgentCategory.LECTURE_ASSISTANT,
  ...ids
}: LessonIds & { category?: AgentCategory } = {}) {
  const lesson: LessonIds = { ...ids }
  // While this is 0, clicks are not reported; the other events are sent with 0.
  let agentId: Id = 0
  let conversationId: Id = 0
  // Sent with clicks only, and renewed by each initReportParams.
  let companionId: string | null = null
  const speech = { start: 0, end: 0 }
  // Reported only when all three are set.
  const reading = { id: null as Id | null, start: 0, end: 0 }
  let heartBeatTimer: number | undefined

  /** The current voice input; null between inputs. */
  const reportSpeechRecordId = ref<string | null>(null)
  const reportSpeechEntrance = ref<ReportEntrance>(ReportEntrance.LECTURE_ASSISTANT_LOGO)
  const reportHeartBeatEntrance = ref<ReportEntrance>(ReportEntrance.LECTURE_ASSISTANT_LOGO)
  /** Whether the microphone works. */
  const isOpenRecording = ref(true)

  const send = (event: string, properties: Record<string, unknown>) =>
    trackReporter.reportEventLog({ time: Date.now(), event, properties })

  // A function, so that each event gets the ids of its moment, also those set after the composable
  // was created.
  const commonProperties = () => ({
    lesson_id: lesson.lessonId,
    ai_agent_id: agentId,
    capability_category: category,
    university_id: lesson.universityId,
    classroom_id: lesson.classroomId,
  })

  // An id that is missing, 0 or empty keeps its earlier value: after lesson 7, a call with only
  // classroom 3 reports both.
  function initReportParams({ lessonId, universityId, classroomId }: LessonIds): void {
    lesson.lessonId = lessonId || lesson.lessonId
    lesson.universityId = universityId || lesson.universityId
    lesson.classroomId = classroomId || lesson.classroomId
    companionId = ulid()
  }

  function generateRecordingId(): void {
    reportSpeechRecordId.value = `RECORD${ulid()}`
  }

  /** A voice input begins. */
  function setReportSpeechStartTime(): void {
    speech.start = Date.now()
    generateRecordingId()
  }

  function setReportSpeechEndTime(): void {
    speech.end = Date.now()
  }

  function resetReportSpeechParams(): void {
    reportSpeechRecordId.value = null
    speech.start = speech.end = 0
  }

  // Sent without a check, unlike the reading report: an end time that was never set goes out as 0.
  function reportLectureAssistantSpeech({ ent, isSend }: { ent: ReportEntrance; isSend: boolean }): void {
    send(AgentReportEvent.AI_AGENT_LECTURE_ASSISTANT_SPEECH, {
      ...commonProperties(),
      entrance: ent,
      voice_id: reportSpeechRecordId.value,
      st: speech.start,
      et: speech.end,
      is_send: isSend,
    })
    resetReportSpeechParams()
  }

  // The record may come with the start or the end; the later one wins.
  function setReportTTSStartTime(record?: SpokenRecord): void {
    reading.start = Date.now()
    if (record) reading.id = record.id
  }

  function setReportTTSEndTime(record?: SpokenRecord): void {
    reading.end = Date.now()
    if (record) reading.id = record.id
  }

  /** A reply was read aloud. */
  function reportLectureAssistantTTS(): void {
    // An incomplete reading is kept, so a later call can still report it.
    if (!reading.id || !reading.start || !reading.end) return
    send(AgentReportEvent.AI_AGENT_LECTURE_ASSISTANT_TTS, {
      ...commonProperties(),
      reply_id: reading.id,
      st: reading.start,
      et: reading.end,
    })
    // Without this, a second call would report the same reading again.
    Object.assign(reading, { id: null, start: 0, end: 0 })
  }

  function reportLectureAssistantClick({ name }: { name: string }): void {
    if (!agentId) return
    send(AgentReportEvent.AI_AGENT_LECTURE_ASSISTANT_CLICK, {
      ...commonProperties(),
      vk_id: companionId,
      is_record: isOpenRecording.value,
      button_name: name,
    })
  }

  // `interval` is for a beat sent by hand; the timer passes no argument and so reports 30.
  function heartBeat({ interval = heartBeatSeconds }: { interval?: number } = {}): void {
    send(AgentReportEvent.AI_AGENT_LECTURE_ASSISTANT_HB, {
      l: lesson.lessonId,
      t: conversationId,
      aa: agentId,
      cc: category,
      ent: reportHeartBeatEntrance.value,
      i: interval,
      uv: lesson.universityId,
      c: lesson.classroomId,
    })
  }

  function startHeartBeat(): void {
    // Ends an earlier timer, or two would beat side by side. The first beat comes after 30
    // seconds, not at once.
    endHeartBeat()
    heartBeatTimer = window.setInterval(heartBeat, heartBeatSeconds * 1000)
  }

  function endHeartBeat(): void {
    window.clearInterval(heartBeatTimer)
  }

  onScopeDispose(endHeartBeat)

  return {
    reportSpeechRecordId,
    reportSpeechEntrance,
    reportHeartBeatEntrance,
    isOpenRecording,
    initReportParams,
    setAgentId: (id: Id) => void (agentId = id),
    setConversationId: (id: Id) => void (conversationId = id),
    generateRecordingId,
    setReportSpeechStartTime,
    setReportSpeechEndTime,
    resetReportSpeechParams,
    setReportTTSStartTime,
    setReportTTSEndTime,
    reportLectureAssistantSpeech,
    reportLectureAssistantTTS,
    reportLectureAssistantClick,
    heartBeat,
    startHeartBeat,
    endHeartBeat,
  }
}
