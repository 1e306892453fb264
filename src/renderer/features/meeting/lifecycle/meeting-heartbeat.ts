/*
 * Keeps one report object and posts a refreshed copy of it at each tick. `autoReport` builds the
 * fixed fields and starts the timer without posting, so the first report follows 10 s later.
 * `stopReport` ends the timer and posts once more, also when the owning scope is disposed.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { teaches } from '@/shared/constants'
import type { MeetingReport } from '@/shared/endpoints/meeting'
import { packageManifest } from '@/shared/manifest'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

const reportInterval = 10_000

/** Tells the service every 10 s that the user is still in the meeting. */
export function meetingHeartbeatMixin({ isStudent = false } = {}) {
  const { state } = useStore()
  let reportTimer: number | undefined
  let logData: MeetingReport

  const remoteVideoList = () =>
    state.speakers.filter(({ id, video }) => video && !sameId(id, state.local)).map(({ id }) => id)

  function stopTimer(): void {
    window.clearInterval(reportTimer)
    reportTimer = undefined
  }

  function autoReport(): void {
    logData = {
      teacher_user_id: state.teacher?.identityId ?? null,
      interval: reportInterval / 1000,
      event_type: 'heartbeat',
      app_version: packageManifest.version || '1.0',
      terminal_type: state.platform === 'darwin' ? 'mac_desktop' : 'win_desktop',
      user_time: Date.now(),
      videos: [],
      room_id: state.meetingSDK === 'tencent' ? state.meeting.channel : undefined,
      is_teacher: !isStudent && teaches(state.role) && !state.student.observerMode ? 1 : 0,
    }
    // Starting again replaces the running timer; otherwise two would report side by side.
    stopTimer()
    reportTimer = window.setInterval(() => void report(), reportInterval)
  }

  async function report(): Promise<void> {
    const now = Date.now()
    // Measured rather than assumed, since timers can be late and the last report comes early:
    // stopping 4.2 s after a tick reports 4.
    const interval = Math.round((now - logData.user_time) / 1000)
    const videos = state.meetingSDK === 'tencent' ? remoteVideoList() : []
    // Stored before the post, so the next interval counts from here even if this report fails.
    logData = { ...logData, interval, user_time: now, videos }
    const reply = await callService('POST', API.student.report_meeting, logData)
    if (!reply.ok) console.error('report_meeting:', reply.message)
  }

  /** Ends a running heartbeat with one last report. */
  function stopReport(): void {
    // The timer's id doubles as the running flag, so stopping by hand and then disposing the scope
    // sends a single last report.
    if (reportTimer === undefined) return
    stopTimer()
    void report()
  }
  onScopeDispose(stopReport)

  return { autoReport, stopReport }
}
