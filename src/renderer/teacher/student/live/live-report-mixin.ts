/*
 * Samples how long the student watches and how often playback falters, posts both to the service,
 * and asks for a new player when playback fails. handleLogEvent ties the media element's listeners
 * to an abort signal. In a meeting a one-second timer feeds the same sampler as the element's
 * timeupdate events do, so both fill one batch. Quality events go to a throttled report and to the
 * stall detector. removeLiveEventListeners stops both sources and sends what is left of the batch.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { serviceNow } from '@/renderer/common/service-time'
import { useTimers } from '@/renderer/common/use-timers'
import type { HeartbeatRecord, QualityEvent, QualityEventLog } from '@/shared/records/live-reports'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { playerElement } from './live-playback-mixin'

const recordInterval = 20_000
/**
 * With a record each 20 s, the first one 20 s after the start, a batch that runs undisturbed goes
 * out at 120 s with six records.
 */
const batchAge = 120_000
const qualityPause = 10 * 60_000
const qualityEvents: QualityEvent[] = ['error', 'stalled', 'waiting']

/** The types of quality event that this window has reported. */
const acceptedTypes = new Set<QualityEvent>()

/** Tells the service that the student is watching, and how well it plays. Replaces a player that keeps stalling. */
export function liveReportMixin(createFlvPlayer: () => void) {
  const { state } = useStore()
  const { student } = state
  const { after } = useTimers()
  const platform = () => (state.platform === 'darwin' ? 'mac_desktop' : 'win_desktop')

  let listening: AbortController | undefined
  // Has no value until initHeartLog runs, so both sources call that before they start to tick.
  let heartLog: Omit<HeartbeatRecord, 'ts'>
  let liveLogs: { startTime?: number; lastLogTime?: number; logs: HeartbeatRecord[] } = { logs: [] }
  let lastAccepted = 0
  const liveDetection = { waiting: 0, dt: 0 }
  const meetingTimer = useIntervalFn(handleTimeupdate, 1000, { immediate: false })

  function initHeartLog(n = 'varizada'): void {
    heartLog = {
      i: recordInterval / 1000,
      et: 'heartbeat',
      p: platform(),
      t: student.liveType === 1 ? 'lmr_live_audio' : 'lmr_live',
      u: state.user?.identityId || state.user?.id || '',
      c: state.classroom?.courseId ?? '',
      classroomid: state.classroom?.classroomId ?? '',
      lesson_id: state.lesson?.lessonId,
      v: student.liveId || 1,
      n,
      lob: 'lmr',
      cp: 1,
      fp: 0,
      tp: 0,
      d: 1,
      pg: 1,
      sp: 1,
      sq: 1,
    }
  }

  function handleTimeupdate(): void {
    const now = Date.now()
    const startTime = (liveLogs.startTime ??= now)
    // A new batch has no last record yet, so its start time takes that place and the very first
    // tick records nothing.
    if (now - (liveLogs.lastLogTime ?? startTime) < recordInterval) return
    liveLogs.logs.push({ ...heartLog, ts: serviceNow() })
    liveLogs.lastLogTime = now
    if (now - startTime >= batchAge) reportLiveLog()
  }

  function reportLiveLog(): void {
    const { logs } = liveLogs
    // Swapped before the call, so later ticks fill a new batch and a second stop sends nothing
    // twice.
    liveLogs = { logs: [] }
    if (logs.length) void callService('POST', API.student.heartbeat, { heart_data: logs })
  }

  const setSystem = (): Omit<QualityEventLog, 'et'> => ({
    u: state.user?.id ?? '',
    lessonid: state.lesson?.lessonId ?? '',
    ua: navigator.userAgent,
    liveurl: student.liveURL,
    net: 'wifi',
    p: platform(),
    lob: 'lmr',
    n: 'sjy',
    t: student.liveType === 1 ? 'live-audio' : 'live-video',
  })

  function reportStrategy(data: QualityEventLog): void {
    const now = Date.now()
    // The first event of a type passes at once, but the pause is shared by the types. If waiting
    // is accepted at minute 0 and stalled at minute 9, another waiting is dropped until minute 19.
    if (acceptedTypes.has(data.et) && now - lastAccepted < qualityPause) return
    acceptedTypes.add(data.et)
    lastAccepted = now
    if (student.liveType !== 0) void callService('POST', API.student.log_unified, { data, ts_ms: now })
  }

  function detectionWaiting(name: QualityEvent, signal: AbortSignal): void {
    liveDetection.waiting = name === 'waiting' ? liveDetection.waiting + 1 : 0
    if (liveDetection.waiting === 1) liveDetection.dt = Date.now()
    // The time counts from the first waiting of an unbroken run; an error or a stalled sets the
    // count back to 0. Waitings at 0, 4, 8 and 12 s reach four within 15 s and ask for a new
    // player.
    const keepsStalling = liveDetection.waiting > 3 && Date.now() - liveDetection.dt < 15_000
    // The signal is read when the timer fires, so a stop or a new handleLogEvent within the 3.5 s
    // cancels the replacement.
    if (keepsStalling || name === 'error') after(3500, () => signal.aborted || createFlvPlayer())
  }

  /** Starts the reports of a live. Calling it again continues the batch. */
  function handleLogEvent(): void {
    // Drops the listeners of the previous call; otherwise an element that stays would report each
    // event twice.
    listening?.abort()
    const { signal } = (listening = new AbortController())
    const element = playerElement()
    const system = setSystem()
    for (const et of qualityEvents) {
      function handleEvent(): void {
        reportStrategy({ ...system, et })
        detectionWaiting(et, signal)
      }
      element?.addEventListener(et, handleEvent, { signal })
    }
    initHeartLog()
    element?.addEventListener('timeupdate', handleTimeupdate, { signal })
  }

  function handleReportInteractiveToVideoLog(): void {
    initHeartLog('varizada_rtmp')
    meetingTimer.resume()
  }

  function removeLiveEventListeners(): void {
    listening?.abort()
    meetingTimer.pause()
    reportLiveLog()
  }
  onScopeDispose(removeLiveEventListeners)

  return { handleLogEvent, handleReportInteractiveToVideoLog, removeLiveEventListeners }
}
