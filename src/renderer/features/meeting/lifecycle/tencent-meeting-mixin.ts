import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId, type Id } from '@/shared/records/id'
import type { MeetingConfig } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { nextTick } from 'vue'
import {
  TRTCVideoFillMode_Fit,
  TRTCVideoRotation0,
  TRTCVideoStreamTypeSub,
  type EngineEvents,
  type TrtcEngine,
} from '../engine/engine-types'
import { getTrtcEngine, releaseTrtcEngine } from '../engine/trtc-engine'
import { ownShareSource } from '../share-source'
import { switchTexts } from '../switch-texts'
import type { MeetingLifecycle } from './meeting-mixin'
import { speakerOf } from './speakers'

type Device = 'audio' | 'video'
type Listeners = { [Name in keyof EngineEvents]?: (...args: EngineEvents[Name]) => void }

type Host = Omit<MeetingLifecycle, 'stopFollowing' | 'getMembers' | 'forceMute' | 'onLost' | 'onKicked'> & {
  onLost?: () => void
  onKicked?: () => void
  /** For a page that draws a shared screen by itself. */
  showShare?: (sharer: Id) => void
}

/** Runs the meeting's room on the TRTC engine (provider 2). */
export function tencentMeetingMixin(host: Host) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  /** Set from entering the room until leaving it. */
  let room: TrtcEngine | undefined
  let isStarted = false
  /** What the service was last told. A switch that failed goes back to this without a word. */
  const announced = { audio: false, video: false }
  /** The member whose screen the engine receives. */
  let shareId: string | undefined

  const listeners: Listeners = {
    onEnterRoom,
    onExitRoom,
    onError: code => toast({ message: t(`meeting.${code}`), type: 'error', duration: 3000 }),
    onUserJoined: (uid, profile) => host.joinUser({ uid, ...profile }, 'SDK'),
    onUserLeft(uid) {
      onUserScreenAvailable(uid, false)
      host.userLeave({ uid })
    },
    onUserAudioAvailable: (id, value) => host.updateMeetingStatus({ id, type: 'audio', value }),
    onUserVideoAvailable: (id, value) => host.updateMeetingStatus({ id, type: 'video', value }),
    onUserScreenAvailable,
    onActiveSpeaker: (id, volume) => host.updateSpeaker(id, { active: volume > 0 }),
    onCaptureLost: kind =>
      kind === 'screen' ? host.stopLocalShare() : dispatch('changeMeeting', { [kind]: false }),
  }

  function initTencentMeeting({ appId, token = '', channel }: MeetingConfig): void {
    const engine = getTrtcEngine()
    isStarted = true
    for (const [name, listener] of Object.entries(listeners)) {
      engine.on(name as keyof EngineEvents, listener as () => void)
    }
    const { name, avatar } = state.user ?? {}
    const userId = String(host.localId())
    engine.enterRoom({ roomId: String(channel), appId: String(appId), token, userId, name, avatar })
  }

  function onEnterRoom(): void {
    const isFirst = !room
    room = getTrtcEngine()
    const { audio, video } = Object.assign(announced, {
      audio: state.meeting.audio,
      video: state.meeting.video,
    })
    const { name, avatar } = state.user ?? {}
    void host.joinedMeeting({ uid: host.localId(), name, avatar, audio, video })
    if (!isFirst) return
    if (audio) void switchDevice('audio', true)
    if (video) void switchDevice('video', true)
    // Chosen while the room was lost.
    if (state.meeting.screen) void setScreenShare(state.meeting.screen)
  }

  function onExitRoom(reason: EngineEvents['onExitRoom'][0]): void {
    room = undefined
    dispatch('changeMeeting', { screen: 0 })
    endLocalShare()
    if (reason === 'kicked') host.onKicked?.()
    void host.leavedChanel()
    dispatch('setIsLocalJoin', false)
    if (reason === 'failed') host.onLost?.()
  }

  async function switchDevice(type: Device, wanted: boolean): Promise<void> {
    const engine = room
    if (!engine) return
    const isDone = await (type === 'audio' ? engine.setMicrophone(wanted) : engine.setCamera(wanted))
    if (room !== engine) return
    if (!isDone) dispatch('changeMeeting', { [type]: false })
    const value = wanted && isDone
    if (announced[type] === value) return
    announced[type] = value
    host.updateMeetingStatus({ id: host.localId(), type, value })
    void host.changeDeviceStatus({ [type]: value })
    if (isDone) toast({ message: t(switchTexts[type][value ? 'on' : 'off']), type: 'success' })
  }

  async function setScreenShare(screen: number): Promise<void> {
    const engine = room
    const source = screen ? ownShareSource.value : undefined
    if (!engine || (screen && !source)) return
    const isDone = await engine.setScreenShare(source ? String(source.id) : null)
    if (room !== engine) return
    if (!source) {
      engine.stopSystemAudioLoopback()
      endLocalShare()
    } else if (isDone) {
      const shareName = state.user?.name ?? ''
      void host.startShare({
        shareId: Number(host.localId()),
        shareName,
        type: String(source.type),
        width: 0,
        height: 0,
      })
      dispatch('setLocalSharing', true)
    } else {
      dispatch('changeMeeting', { screen: 0 })
    }
  }

  function endLocalShare(): void {
    if (!state.localSharing) return
    void host.endShare()
    dispatch('setLocalSharing', false)
  }

  function onUserScreenAvailable(userId: string, available: boolean): void {
    // A share that was replaced may end after the new one has begun.
    if (!available && !sameId(userId, shareId)) return
    shareId = available ? userId : undefined
    dispatch('changeMeeting', { otherscreen: available, shareName: speakerOf(userId)?.name ?? '' })
    if (available) void nextTick(joinRemoteScreenSharing)
  }

  /** Draws the other member's screen into the share view of the current layout. */
  function joinRemoteScreenSharing(): void {
    const view = document.getElementById('J_screenshare')
    const sharer: Id | undefined = shareId ?? state.shareInfo?.shareid
    if (!room || !sharer) return
    if (host.showShare) return host.showShare(sharer)
    if (!view) return
    const params = { rotation: TRTCVideoRotation0, fillMode: TRTCVideoFillMode_Fit } as const
    room.startRemoteView(String(sharer), view, TRTCVideoStreamTypeSub)
    room.setRemoteRenderParams(String(sharer), TRTCVideoStreamTypeSub, params)
  }

  function stopTencentMeeting(): void {
    if (!isStarted) return
    isStarted = false
    room = shareId = undefined
    endLocalShare()
    releaseTrtcEngine()
  }

  return {
    initTencentMeeting,
    setAudioByTencent: (on: boolean) => switchDevice('audio', on),
    setVideoByTencent: (on: boolean) => switchDevice('video', on),
    setScreenShare,
    joinRemoteScreenSharing,
    stopTencentMeeting,
  }
}
