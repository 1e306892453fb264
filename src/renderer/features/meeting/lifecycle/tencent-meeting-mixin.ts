/*
 * Connects the TRTC engine to the meeting: engine events become calls on the host or changes in
 * the store, and the user's own devices and share are left to useOwnMedia. Starting registers the
 * listeners and then enters the room; the engine's answer, onEnterRoom, makes switches effective
 * and has the host tell the service. A remote share is remembered in shareId and drawn after the
 * page has had a tick to render its view. Stopping undoes a start once and releases the engine.
 */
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
} from '../engine/engine-types'
import { getTrtcEngine, releaseTrtcEngine } from '../engine/trtc-engine'
import { speakerOf } from './speakers'
import { useOwnMedia, type MeetingHost } from './use-own-media'

type Listeners = { [Name in keyof EngineEvents]?: (...args: EngineEvents[Name]) => void }

type Host = MeetingHost & {
  /** The page sends nothing, whatever another window has switched on. */
  onlyWatches?: boolean
  /** For a page that draws a shared screen by itself. */
  showShare?: (sharer: Id) => void
}

/** Runs the meeting's room on the TRTC engine (provider 2). */
export function tencentMeetingMixin(host: Host) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const own = useOwnMedia(host)
  let isStarted = false
  /** The member whose screen the engine receives. */
  let shareId: string | undefined

  const listeners: Listeners = {
    onEnterRoom,
    onExitRoom: own.onExitRoom,
    onError: code => toast({ message: t(`meeting.${code}`), type: 'error', duration: 3000 }),
    onUserJoined: (uid, profile) => host.joinUser({ uid, ...profile }, 'SDK'),
    onUserLeft(uid) {
      // Ends the member's share first, if it is the one being received, while speakerOf can still
      // find the member's name.
      onUserScreenAvailable(uid, false)
      host.userLeave({ uid })
    },
    onUserAudioAvailable: (id, value) => host.updateMeetingStatus({ id, type: 'audio', value }),
    onUserVideoAvailable: (id, value) => host.updateMeetingStatus({ id, type: 'video', value }),
    onUserScreenAvailable,
    onActiveSpeaker: (id, volume) => host.updateSpeaker(id, { active: volume > 0 }),
    onCaptureLost: own.onCaptureLost,
  }

  function initTencentMeeting({ appId, token = '', channel }: MeetingConfig): void {
    const engine = getTrtcEngine()
    isStarted = true
    // The listeners go on before enterRoom, so that no event of the entry is missed.
    // Object.entries loses the link between a name and its argument types, hence the casts.
    for (const [name, listener] of Object.entries(listeners)) {
      engine.on(name as keyof EngineEvents, listener as () => void)
    }
    const { name, avatar } = state.user ?? {}
    const userId = String(host.localId())
    engine.enterRoom({ roomId: String(channel), appId: String(appId), token, userId, name, avatar })
  }

  function onEnterRoom(): void {
    // Has to come before restore, whose switches do nothing while own has no room.
    own.enter(getTrtcEngine())
    const { name, avatar } = state.user ?? {}
    const { audio, video } = state.meeting
    void host.joinedMeeting({ uid: host.localId(), name, avatar, audio, video })
    if (!host.onlyWatches) void own.restore()
  }

  function onUserScreenAvailable(userId: string, available: boolean): void {
    // A share that was replaced may end after the new one has begun.
    if (!available && !sameId(userId, shareId)) return
    shareId = available ? userId : undefined
    dispatch('changeMeeting', { otherscreen: available, shareName: speakerOf(userId)?.name ?? '' })
    // The share view may appear only with the render that the dispatch above sets off, so looking
    // for it waits a tick.
    if (available) void nextTick(joinRemoteScreenSharing)
  }

  /** Draws the other member's screen into the share view of the current layout. */
  function joinRemoteScreenSharing(): void {
    const view = document.getElementById('J_screenshare')
    const sharer: Id | undefined = shareId ?? state.shareInfo?.shareid
    if (!own.isInRoom() || !sharer) return
    // Comes before the check for the view, since a page that draws the share itself needs no
    // J_screenshare element.
    if (host.showShare) return host.showShare(sharer)
    if (!view) return
    const params = { rotation: TRTCVideoRotation0, fillMode: TRTCVideoFillMode_Fit } as const
    const engine = getTrtcEngine()
    engine.startRemoteView(String(sharer), view, TRTCVideoStreamTypeSub)
    engine.setRemoteRenderParams(String(sharer), TRTCVideoStreamTypeSub, params)
  }

  function stopTencentMeeting(): void {
    // Makes a second stop, or one without a start, do nothing, so the engine is not released
    // without having been taken.
    if (!isStarted) return
    isStarted = false
    shareId = undefined
    own.leave()
    releaseTrtcEngine()
  }

  return {
    initTencentMeeting,
    setAudioByTencent: (on: boolean) => own.switchDevice('audio', on),
    setVideoByTencent: (on: boolean) => own.switchDevice('video', on),
    setScreenShare: own.setScreenShare,
    joinRemoteScreenSharing,
    stopTencentMeeting,
  }
}
