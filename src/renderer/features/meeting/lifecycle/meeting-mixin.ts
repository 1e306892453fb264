import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { MeetingMode, Roles, teaches } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { changeDeviceStatus, endShare, postJoin, postLeave, startShare } from './meeting-calls'
import { meetingHeartbeatMixin } from './meeting-heartbeat'
import {
  activeSpeakersOf,
  joinUser,
  localId,
  mergeParticipants,
  updateMeetingStatus,
  updateSpeaker,
  userLeave,
  type DeviceChange,
  type JoiningUser,
} from './speakers'

export interface MeetingHooks {
  /** The engine is in the room, and the service is about to be told. Also after a reconnect. */
  onJoined?: () => void
  /** The engine has given up reconnecting. */
  onLost?: () => void
  /** The account has entered the room on another device. */
  onKicked?: () => void
}

/** The half of the meeting that is the same for every engine. The engines call it. */
export function meetingMixin({ onJoined, onLost, onKicked }: MeetingHooks = {}) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const { after } = useTimers()
  const toast = useToast()
  const { autoReport, stopReport } = meetingHeartbeatMixin()
  /** Replies that arrive after leaving must change nothing. */
  let isInRoom = false

  const isStudent = () => !teaches(state.role) || state.student.observerMode

  async function joinedMeeting(localRecord: JoiningUser): Promise<void> {
    const { audio = false, video = false } = localRecord
    isInRoom = true
    joinUser({ ...localRecord, role: state.role === Roles.TEACHER ? 'lecturer' : 'student' }, 'ws')
    onJoined?.()
    const reply = await postJoin({ audio, video })
    if (!isInRoom) return
    if (!reply.ok && reply.reason !== 'refused') {
      // Otherwise the service would not count this participant.
      const retry = () => {
        const { audio, video } = state.meeting
        if (isInRoom) void joinedMeeting({ ...localRecord, audio, video })
      }
      if (reply.isTemporary) after(3000, retry)
      return
    }
    if (reply.ok) after(500, () => void getSpeakers())
    autoReport()
    if (isStudent()) await getMembers(true)
  }

  /** Ends the heartbeat and ignores late replies. */
  function stopFollowing(): void {
    isInRoom = false
    stopReport()
  }
  onScopeDispose(stopFollowing)

  async function leavedChanel(): Promise<void> {
    stopFollowing()
    // The account is in the meeting on another device, which must stay.
    if (!state.isBanned) await postLeave()
  }

  async function getSpeakers(): Promise<void> {
    const { data } = await callService('GET', API.get_talk_list)
    if (isInRoom) mergeParticipants(data?.items ?? [])
  }

  async function getMembers(updateOwnName = false): Promise<void> {
    const { data } = await callService('GET', API.get_member_list, { page_size: 100, current_page: 1 })
    if (!isInRoom || !data?.items) return
    mergeParticipants(data.items)
    const { user } = state
    const own = data.items.find(item => sameId(item.userId, user?.id) || sameId(item.identityId, localId()))
    if (updateOwnName && user && own && own.name !== user.name)
      dispatch('setUser', { ...user, name: own.name })
  }

  function forceMute(): void {
    dispatch('changeMeeting', { audio: false })
    toast({ message: t('meeting.muteall'), type: 'success', duration: 3000 })
  }

  function resetLayout(): void {
    if (!state.visibleAddin && !state.visibleLesson) dispatch('setMeetingLayout', MeetingMode.DEFAULT)
  }

  /** The shared window or screen can no longer be captured. */
  function stopLocalShare(): void {
    dispatch('changeMeeting', { screen: 0 })
    resetLayout()
    if (state.platform === 'darwin') bridge.send('show-main-win')
    toast({ message: t('meeting.sharenotcapture'), type: 'success' })
  }

  watch(
    () => state.speakers,
    speakers => {
      if (!speakers.length) return
      dispatch('setActiveSpeakers', activeSpeakersOf(speakers, [state.teacher?.identityId, state.local]))
    },
  )

  /** The window floats over what is shared, unless it shows the slides itself or the add-in's show needs that. */
  function followSharing(isSharing: boolean): void {
    const isUpToUs = isSharing ? !state.visibleLesson : !state.visibleAddin
    if (isUpToUs) requestAnimationFrame(() => bridge.send('set-always-top', { alwaysOnTop: isSharing }))
    if (!isSharing) resetLayout()
  }
  // Synchronous, because leaving ends the share in the tick in which this component goes.
  watch(() => state.localSharing, followSharing, { flush: 'sync' })
  // Without the document, the programs that are shared would cover the meeting's bar.
  watch(
    () => state.visibleLesson,
    isVisible => {
      if (!isVisible && state.localSharing && !state.visibleAddin) followSharing(true)
    },
  )
  // The picker chooses the floating layout before it is known whether the share starts.
  watch(
    () => state.meeting.screen,
    screen => screen || state.localSharing || resetLayout(),
  )

  return {
    localId,
    joinUser,
    userLeave,
    updateSpeaker,
    updateMeetingStatus: (change: DeviceChange) => updateMeetingStatus(change, after),
    joinedMeeting,
    onLost,
    onKicked,
    leavedChanel,
    stopFollowing,
    getMembers,
    changeDeviceStatus,
    startShare,
    endShare,
    forceMute,
    stopLocalShare,
  }
}

export type MeetingLifecycle = ReturnType<typeof meetingMixin>
