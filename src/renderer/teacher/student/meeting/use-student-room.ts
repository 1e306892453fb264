/*
 * Takes the student into the meeting and out again. joinMeeting reads the configuration and the
 * restrictions, puts them in the store and starts the engine, whose onJoined marks the success
 * that the join timeout looks for. A lost connection, a ban, a failed join, leaving the lesson and
 * unmounting lead to exitInteractive, which runs the clean-up once. Its promise also tells join
 * steps that are still under way to stop. Socket messages about the user's own uid are counted
 * against the engine's joins, to notice a join from another device.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { chooseEngine } from '@/renderer/features/meeting/lifecycle/engine-choice'
import { endShare, getDeviceStatus, getMeeting } from '@/renderer/features/meeting/lifecycle/meeting-calls'
import { useMeetingRoom } from '@/renderer/features/meeting/lifecycle/use-meeting-room'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { InteractiveStatus, MeetingMode } from '@/shared/constants'
import type { MeetingConfig } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { whenever } from '@vueuse/core'
import { nextTick, onBeforeUnmount, onMounted, watch } from 'vue'
import { devicesUnder } from '@/renderer/features/meeting/rights'

/**
 * A configuration in which one of these is missing or empty counts as not ready and is asked for
 * again.
 */
const credentials = ['appId', 'token', 'channel', 'liveAppId', 'bizId', 'privateMapKey'] as const
const maxRetries = 3
const joinTimeout = 10_000
const confirmationTimeout = 60_000

/** Joins the meeting when the calling component mounts, and leaves it at the latest when that goes. */
export function useStudentRoom() {
  const { state, dispatch } = useStore()
  const { isMe, onLeave, onMessages } = useLessonSession()
  const { t } = useI18n()
  const { after } = useTimers()
  const toast = useToast()
  const { startEngine, stopEngine, leavedChanel, devicesSwitched } = useMeetingRoom({
    onJoined,
    // The strip with the join button comes back.
    onLost: handleEndMeeting,
    onKicked: () => dispatch('setIsBanned', true),
    exitInteractive,
  })
  let retryTime = 0
  /** This device's joins that the socket has yet to confirm; every reconnect of the engine is one. */
  let unconfirmedJoins = 0
  let joinedAt = 0
  let exiting: Promise<void> | undefined

  async function joinMeeting(): Promise<void> {
    const config = await getMeeting()
    const { fsState: bandevice = 0, fssState = 0 } = (await getDeviceStatus()) ?? {}
    // The student may have left during the two calls; going on would fill the store again after
    // the clean-up.
    if (exiting) return
    if (!config || !credentials.every(field => config[field])) return retry()
    chooseEngine(config.provider)
    const restrictions = { bandevice, fssState, bandeviceTip: false, ...devicesUnder(bandevice) }
    // Later spreads win, so the restrictions override fields of the same name in the
    // configuration. runningShare is evaluated first, so the share's details are in the store
    // before `otherscreen` is set.
    dispatch('changeMeeting', { ...config, ...restrictions, ...runningShare(config) })
    dispatch('setSpeakers', [])
    after(100, () => exiting || startEngine(config))
    after(joinTimeout, () => state.student.joinSuccess || giveUp())
  }

  // Returns the share's part of the meeting. Somebody else's share is also put in the store's
  // share info.
  function runningShare({ shareInfo: share }: MeetingConfig) {
    if (share?.shareId && !isMe(share.identityId)) {
      dispatch('setShareInfo', { shareid: share.shareId, sharename: share.shareName, uid: share.identityId })
      return { otherscreen: true, shareName: share.shareName }
    }
    // The user's own share is left over from an earlier join.
    if (share?.shareId) void endShare()
    return { otherscreen: false }
  }

  function retry(): void {
    // The count goes 0, 1, 2 for the three repeats, so the fourth failed try gives up. The tries
    // start at least 2 s apart.
    if (retryTime++ < maxRetries) after(2000, () => void joinMeeting())
    else giveUp()
  }

  function giveUp(): void {
    toast({ message: t('meeting.joinfailed'), type: 'warning' })
    handleEndMeeting()
  }

  function onJoined(): void {
    unconfirmedJoins++
    joinedAt = Date.now()
    dispatch('student/setJoinSuccess', true)
  }

  // Unlike a plain exitInteractive, this also sets the status to hung up.
  function handleEndMeeting(): void {
    dispatch('changeMeeting', { status: InteractiveStatus.HONGUP })
    void exitInteractive()
  }

  function exitInteractive(): Promise<void> {
    // The first caller starts the leaving and later ones get the same promise, so a ban followed
    // by the unmount cleans up once. It is not reset: one call of useStudentRoom serves one stay.
    return (exiting ??= leave())
  }

  async function leave(): Promise<void> {
    if (state.isBanned) toast({ message: t('meeting.bannedtips'), type: 'warning' })
    // Only an observer's devices are switched off in the store. Otherwise this is falsy, and
    // spreading it leaves the user's choice as it was.
    const devices = state.student.observerMode && { audio: false, video: false }
    dispatch('changeMeeting', { otherscreen: false, screen: 0, ...devices })
    dispatch('setShareInfo', null)
    dispatch('setMeetingLayout', MeetingMode.DEFAULT)
    stopEngine()
    dispatch('student/setHasJoined', false)
    dispatch('student/setJoinSuccess', false)
    dispatch('setIsLocalJoin', false)
    // The store already shows the student as gone, but the main process hears of it only once the
    // channel has been left.
    await leavedChanel()
    bridge.send('on-air-ended')
  }

  /** Waits for the engine, whose own toast about the device would hide this one. */
  async function announce(message: string): Promise<void> {
    // Gives watchers of the changed device state a turn first, so that the switch has begun before
    // devicesSwitched is asked to wait for it.
    await nextTick()
    await devicesSwitched()
    toast({ message, type: 'info' })
  }

  onMessages({
    userjoin({ uid }) {
      if (!isMe(uid) || !state.student.joinSuccess) return
      // A join that this device has not made comes from another one. A confirmation is lost if the socket is closed.
      if (unconfirmedJoins === 0 || Date.now() - joinedAt > confirmationTimeout)
        return dispatch('setIsBanned', true)
      // After one onJoined the count is 1. The first userjoin of the own uid brings it to 0, and a
      // second one without a new onJoined is taken for another device.
      unconfirmedJoins--
      dispatch('setIsLocalJoin', true)
    },
  })
  // A kick by the engine and a join elsewhere both just set the flag. It is true before leave
  // runs, which therefore shows the toast about the ban.
  whenever(() => state.isBanned, handleEndMeeting)
  whenever(
    () => state.meeting.forceMute,
    () => announce(t('meeting.stumuteall')),
  )
  watch(
    () => state.meeting.bandevice,
    ban => {
      // joinMeeting stores its restrictions with the tip off, so a ban that was there before the
      // join is not announced.
      if (!state.meeting.bandeviceTip) return
      dispatch('changeMeeting', { bandeviceTip: false })
      void announce(t(ban ? 'student.bannedfromspeaking' : 'student.releasebannedspeak'))
    },
  )

  onMounted(joinMeeting)
  onLeave(exitInteractive)
  onBeforeUnmount(exitInteractive)

  return { handleEndMeeting }
}
