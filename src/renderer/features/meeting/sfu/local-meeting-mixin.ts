import { bridge } from '@/renderer/common/bridge'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { MeetingMode } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { sameId } from '@/shared/records/id'
import type { Speaker } from '@/shared/records/meeting'
import { finalCloseCode, type PeerRecord } from '@/shared/sfu-messages'
import { useStore } from '@/store'
import { nextTick, onScopeDispose } from 'vue'
import { useDeviceChoice } from '../devices/device-choice'
import { EngineError } from '../engine/engine-types'
import { foldedLayout } from '../layouts/layout-choice'
import type { MeetingLifecycle } from '../lifecycle/meeting-mixin'
import { speakerOf, updateSpeaker } from '../lifecycle/speakers'
import { ownShareSource } from '../share-source'
import { switchTexts } from '../switch-texts'
import { describeBrowser } from './browser-description'
import type { Availability, ProducerKey, RoomEvents } from './room-types'
import { sfuClient } from './sfu-client'
import { SfuRoomClient } from './sfu-room-client'

type Device = 'audio' | 'video'
type Payload<Name extends keyof RoomEvents> = RoomEvents[Name][0]

const joinDelay = 1000
const failureCodes = { audio: EngineError.microphone, video: EngineError.camera, screen: EngineError.screen }

/** Runs the meeting on the self-hosted SFU, and keeps `meeting` and `speakers` in step with the room. */
export function localMeetingMixin(host: MeetingLifecycle) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const choice = useDeviceChoice()
  let client: SfuRoomClient | undefined
  /** Aborted when the meeting stops. */
  let stay = new AbortController()
  let remoteShare: { uid: string; stream: MediaStream } | undefined
  /** Fields that were set back after a failed capture. The switch-off that this causes is not the user's. */
  const reverted = new Set<ProducerKey>()

  async function initLocalMeeting(): Promise<void> {
    stay.abort()
    client?.close()
    const { signal } = (stay = new AbortController())
    const { user, lesson } = state
    if (!user || !lesson) return
    const localId = host.localId()
    dispatch('setLocal', localId)
    const room = { roomId: String(lesson.lessonId), peerId: String(localId) }
    const token = await bridge.invoke('sign-meeting-token', room)
    if (signal.aborted) return
    if (!token) return toast({ type: 'error', message: t(`meeting.${EngineError.enterRoom}`) })
    const created = new SfuRoomClient({
      ...room,
      token,
      displayName: user.name,
      avatar: user.avatar,
      device: describeBrowser(),
      useSimulcast: true,
      useSharingSimulcast: true,
    })
    client = sfuClient.value = created
    reverted.clear()
    subEvents(created, signal)
    setTimeout(() => created.join(), joinDelay)
  }

  function subEvents(room: SfuRoomClient, stopped: AbortSignal): void {
    room.on('joinedChannel', onJoinedChannel)
    room.on('userJoined', onUserJoinedLocal)
    room.on('localVideoAvailable', onLocalVideoAvailable)
    room.on('privilegeChanged', onPrivilegeChanged)
    room.on('shutProducer', onShutProducer)
    room.on('userVideoAvailable', onUserVideoAvailableLocal)
    room.on('userAudioAvailable', onUserAudioAvailableLocal)
    room.on('userLeaveRoom', onUserLeaveRoomLocal)
    room.on('userScreenAvailable', onUserScreenAvailableLocal)
    room.on('activeSpeaker', onActiveSpeaker)
    room.on('captureLost', onCaptureLost)
    room.on('exitRoom', ({ closeCode }) => {
      // The client closed by itself. Nothing can be switched on or shared any more.
      stopLocalMeeting()
      // Or the share would start again by itself when the room is back.
      dispatch('changeMeeting', { screen: 0 })
      if (closeCode === finalCloseCode) host.onKicked?.()
      onExitRoomLocal()
      toast({ type: 'error', message: t(`meeting.${EngineError.enterRoom}`) })
      if (closeCode !== finalCloseCode) host.onLost?.()
    })
    // Events that are still on their way must not change the state of whatever comes after the meeting.
    stopped.addEventListener('abort', () => {
      room.removeAllListeners()
      room.on('exitRoom', onExitRoomLocal)
    })
  }

  function onJoinedChannel(): void {
    const { audio, video, active } = state.meeting
    const id = state.local
    // The user's `role` is an occupation. The role in the meeting comes with the service's echo of the join.
    const { role: _occupation, name = '', ...user } = state.user ?? {}
    const consumers = { audioConsumer: null, videoConsumer: null }
    const record: Speaker = { ...consumers, ...user, id, uid: id, name, audio, video, active }
    if (!speakerOf(id)) dispatch('setSpeakers', [...state.speakers, record])
    void host.joinedMeeting(record)
    void restoreDevice('audio')
    void restoreDevice('video')
    if (state.meeting.screen) void setShareScreenLocal(state.meeting.screen)
  }

  /** After a join, without a toast. The join has told the service that the device is on. */
  async function restoreDevice(type: Device): Promise<void> {
    try {
      if (!client || !state.meeting[type] || (await switchDevice(client, type, true))) return
      revert(type)
      report(type, false)
    } catch (error) {
      console.error('onEnterRoom error:%s', error)
    }
  }

  function onUserJoinedLocal({ id, displayName: name, avatar }: PeerRecord): void {
    host.joinUser({ uid: id, name, avatar: avatar || deployment.defaultAvatar }, 'SDK')
  }

  function onUserLeaveRoomLocal({ peerId }: Payload<'userLeaveRoom'>): void {
    const others = state.speakers.filter(({ uid }) => !sameId(uid, peerId))
    dispatch('setSpeakers', others)
  }

  function onLocalVideoAvailable({ available, videoProduce }: Payload<'localVideoAvailable'>): void {
    updateSpeaker(state.local, { video: available, videoConsumer: available ? videoProduce : null })
  }

  function onUserAudioAvailableLocal({ uid, available, consumer }: Availability): void {
    const silent = { audio: false, audioConsumer: null, active: false }
    updateSpeaker(uid, available ? { audio: true, audioConsumer: consumer } : silent)
  }

  function onUserVideoAvailableLocal({ uid, available, consumer }: Availability): void {
    updateSpeaker(uid, { video: available, videoConsumer: available ? consumer : null })
  }

  function onActiveSpeaker({ uid, volume }: Payload<'activeSpeaker'>): void {
    updateSpeaker(uid, { active: Boolean(volume) })
  }

  function onPrivilegeChanged({ privilege }: Payload<'privilegeChanged'>): void {
    dispatch('changeMeeting', {
      hasAudioAuth: privilege.canProduceAudio !== false,
      hasVideoAuth: privilege.canProduceVideo !== false,
    })
  }

  function onShutProducer({ kind }: Payload<'shutProducer'>): void {
    host.forceMute()
    if (kind === 'video') dispatch('changeMeeting', { video: false })
  }

  function onCaptureLost({ key }: Payload<'captureLost'>): void {
    if (key === 'screen') host.stopLocalShare()
    else dispatch('changeMeeting', { [key]: false })
  }

  function onUserScreenAvailableLocal({ uid, available, consumer }: Availability): void {
    // The end of a share that another one has replaced already.
    if (!available && remoteShare && remoteShare.uid !== uid) return
    // After a reconnect the room reports a running share again.
    const isNew = available && remoteShare?.uid !== uid
    remoteShare = available ? { uid, stream: new MediaStream([consumer.track]) } : undefined
    const shareName = speakerOf(uid)?.name ?? ''
    dispatch('changeMeeting', { otherscreen: available, shareName })
    if (isNew) dispatch('setMeetingLayout', MeetingMode.SPEAKER)
    else if (!available && !state.localSharing) dispatch('setMeetingLayout', foldedLayout(state))
    void nextTick(joinRemoteScreenSharingLocal)
  }

  function joinRemoteScreenSharingLocal(): void {
    const view = document.getElementById('J_screenshare')
    if (!(view instanceof HTMLVideoElement) || !remoteShare || view.srcObject === remoteShare.stream) return
    view.srcObject = remoteShare.stream
    view.play().catch((error: unknown) => console.warn('videoEl.play() failed:%o', error))
  }

  function onExitRoomLocal(): void {
    void host.leavedChanel()
    dispatch('setIsLocalJoin', false)
  }

  /** Resolves with false if the device could not be captured. */
  async function switchDevice(room: SfuRoomClient, type: Device, on: boolean): Promise<boolean> {
    if (on) return type === 'audio' ? room.enableLocalAudio() : room.enableWebcam()
    await (type === 'audio' ? room.disableLocalAudio() : room.disableWebcam())
    return true
  }

  function report(type: Device, value: boolean): void {
    host.updateMeetingStatus({ id: state.local, type, value })
    void host.changeDeviceStatus({ [type]: value })
  }

  function revert(key: ProducerKey): void {
    toast({ type: 'error', message: t(`meeting.${failureCodes[key]}`) })
    if (!state.meeting[key]) return
    // A share that replaced a running one has closed it, so its end must be reported after all.
    if (key !== 'screen' || !state.localSharing) reverted.add(key)
    dispatch('changeMeeting', { [key]: key === 'screen' ? 0 : false })
  }

  async function setDevice(type: Device, on: boolean): Promise<void> {
    const { signal } = stay
    if (!client || (reverted.delete(type) && !on)) return
    try {
      if (!(await switchDevice(client, type, on))) return revert(type)
    } catch (error) {
      // The room is not joined yet; the join switches the device on.
      console.error(type === 'audio' ? 'setAudioLocal | failed: %o' : '[setVideo] error:%s', error)
      if (type === 'video') return
    }
    if (signal.aborted) return
    report(type, on)
    toast({ type: 'success', message: t(switchTexts[type][on ? 'on' : 'off']) })
  }

  async function setShareScreenLocal(screen: number): Promise<void> {
    const { signal } = stay
    if (!client || (reverted.delete('screen') && !screen)) return
    try {
      if (!screen) {
        await client.disableShare()
        return endOwnShare()
      }
      const source = ownShareSource.value ?? state.shareInfo
      if (!source?.id) return
      if (!(await client.enableShare(String(source.id)))) return revert('screen')
      if (signal.aborted) return
      choice.systemAudio = Boolean(state.meeting.screenAudio)
      const sharer = { shareId: Number(state.local), shareName: state.user?.name ?? '' }
      void host.startShare({ ...sharer, type: String(source.type), width: 0, height: 0 })
      dispatch('setLocalSharing', true)
    } catch (error) {
      console.error('[setShareScreenLocal] error:%s', error)
    }
  }

  function endOwnShare(): void {
    choice.systemAudio = false
    void host.endShare()
    dispatch('setLocalSharing', false)
  }

  function stopLocalMeeting(): void {
    stay.abort()
    if (!client) return
    try {
      client.close()
    } catch (error) {
      console.error('[stopMeeting] exception:%s', error)
    }
    if (sfuClient.value === client) sfuClient.value = undefined
    client = remoteShare = undefined
    choice.systemAudio = false
    if (state.localSharing) endOwnShare()
  }

  onScopeDispose(stopLocalMeeting)

  return {
    initLocalMeeting,
    setAudioLocal: (on = false) => setDevice('audio', on),
    setVideoLocal: (on = false) => setDevice('video', on),
    setShareScreenLocal,
    joinRemoteScreenSharingLocal,
    stopLocalMeeting,
  }
}
