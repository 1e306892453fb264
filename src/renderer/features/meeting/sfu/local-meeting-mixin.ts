/*
 * Joins a room of the SFU, copies what its client reports into the store, and returns the calls
 * that switch the local devices. A start signs a token, creates the client, hands its switches to
 * `own` and subscribes to the events before the join is due. The events then update the speakers,
 * the permissions and the shared screen. `stay` marks the current run: aborting it ends a start
 * that still waits for its token and detaches the event handlers, except for a last one that hears
 * the exit.
 */
import { bridge } from '@/renderer/common/bridge'
import { serviceNow } from '@/renderer/common/service-time'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { MeetingMode } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { sameId } from '@/shared/records/id'
import type { Speaker } from '@/shared/records/meeting'
import { finalCloseCode, type PeerRecord } from '@/shared/sfu-messages'
import { useStore } from '@/store'
import { nextTick, onScopeDispose } from 'vue'
import { EngineError, type EngineErrorCode } from '../engine/engine-types'
import { foldedLayout } from '../layouts/layout-choice'
import type { MeetingLifecycle } from '../lifecycle/meeting-mixin'
import { speakerOf, updateSpeaker } from '../lifecycle/speakers'
import { useOwnMedia } from '../lifecycle/use-own-media'
import { describeBrowser } from './browser-description'
import type { Availability, RoomEvents } from './room-types'
import { sfuClient } from './sfu-client'
import { SfuRoomClient } from './sfu-room-client'

type Payload<Name extends keyof RoomEvents> = RoomEvents[Name][0]

const joinDelay = 1000
const failureCodes = { audio: EngineError.microphone, video: EngineError.camera, screen: EngineError.screen }

/** Runs the meeting on the self-hosted SFU, and keeps `meeting` and `speakers` in step with the room. */
export function localMeetingMixin(host: MeetingLifecycle) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const own = useOwnMedia(host)
  let client: SfuRoomClient | undefined
  /** Aborted when the meeting stops. */
  let stay = new AbortController()
  // Whose share is on show. The uid tells a new share from one that is reported again or has been
  // replaced.
  let remoteShare: { uid: string; stream: MediaStream } | undefined

  const fail = (code: EngineErrorCode) => toast({ type: 'error', message: t(`meeting.${code}`) })

  /** Switches fail while the room is not joined. The join then switches on what is wanted. */
  const logged = (text: string, switched: Promise<unknown>) =>
    switched.catch((error: unknown) => console.error(text, error))

  async function initLocalMeeting(): Promise<void> {
    // A second start replaces the first. The abort comes before the close, so the old client's
    // exit reaches `onExitRoomLocal` and isn't taken for a failure.
    stay.abort()
    client?.close()
    const { signal } = (stay = new AbortController())
    const { user, lesson } = state
    if (!user || !lesson) return
    const localId = host.localId()
    dispatch('setLocal', localId)
    const room = { roomId: String(lesson.lessonId), peerId: String(localId) }
    const token = await bridge.invoke('sign-meeting-token', { ...room, now: serviceNow() })
    // The meeting may have been stopped or started again during the request. Going on would create
    // a second client beside the current one.
    if (signal.aborted) return
    if (!token) return fail(EngineError.enterRoom)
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
    // A failed microphone is logged here and goes no further, whereas the camera and the share
    // pass their rejections on to `own`.
    const setMicrophone = (on: boolean) => logged('setAudioLocal | failed: %o', created.setMicrophone(on))
    const { setCamera, setScreenShare } = created
    own.enter({ setMicrophone, setCamera, setScreenShare })
    subEvents(created, signal)
    // The timer isn't cleared by a stop. It needn't be, because `join` does nothing on a closed
    // client.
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
    room.on('captureFailed', ({ key }) => fail(failureCodes[key]))
    room.on('captureLost', ({ key }) => own.onCaptureLost(key))
    room.on('exitRoom', ({ closeCode }) => {
      // The client closed by itself.
      stopLocalMeeting()
      fail(EngineError.enterRoom)
      // A channel that ended with the final code counts as 'kicked'. Any other code, or none after
      // a failed handshake, counts as 'failed'.
      own.onExitRoom(closeCode === finalCloseCode ? 'kicked' : 'failed')
    })
    // Events that are still on their way must not change the state of whatever comes after the meeting.
    stopped.addEventListener('abort', () => {
      room.removeAllListeners()
      // The client raises its events on a later turn, so the `exitRoom` of a close that follows
      // this abort still finds this handler.
      room.on('exitRoom', onExitRoomLocal)
    })
  }

  function onJoinedChannel(): void {
    const { audio, video, active } = state.meeting
    const id = state.local
    // The user's `role` is an occupation. The role in the meeting comes with the service's echo of the join.
    const { role: _occupation, name = '', ...user } = state.user ?? {}
    const consumers = { audioConsumer: null, videoConsumer: null }
    // The ids come after the spread of the user, so the id in the meeting wins over one in the
    // user's own record.
    const record: Speaker = { ...consumers, ...user, id, uid: id, name, audio, video, active }
    // A rejoin raises the event again, so the record is added only while no speaker has this id.
    if (!speakerOf(id)) dispatch('setSpeakers', [...state.speakers, record])
    void host.joinedMeeting(record)
    // Needed after a reconnect as well as the first join, because the closing of the transports
    // has ended the local producers.
    void logged('onEnterRoom error:%s', own.restore())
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
    // Clears `active` too. A speaker who goes silent this way could otherwise keep the mark until
    // another volume event comes.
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
    // Only an explicit false takes a permission away. A field that is left out counts as granted.
    dispatch('changeMeeting', {
      hasAudioAuth: privilege.canProduceAudio !== false,
      hasVideoAuth: privilege.canProduceVideo !== false,
    })
  }

  function onShutProducer({ kind }: Payload<'shutProducer'>): void {
    host.forceMute()
    if (kind === 'video') dispatch('changeMeeting', { video: false })
  }

  // If A shares and B then takes over, B's start replaces `remoteShare`. The end of A's share that
  // arrives afterwards names another uid and is dropped, so B stays on show.
  function onUserScreenAvailableLocal({ uid, available, consumer }: Availability): void {
    // The end of a share that another one has replaced already.
    if (!available && remoteShare && remoteShare.uid !== uid) return
    // After a reconnect the room reports a running share again.
    const isNew = available && remoteShare?.uid !== uid
    // A new stream for each report, even of the same share. After a reconnect the track is another
    // one, and `joinRemoteScreenSharingLocal` attaches it only if the stream differs from the
    // view's.
    remoteShare = available ? { uid, stream: new MediaStream([consumer.track]) } : undefined
    const shareName = speakerOf(uid)?.name ?? ''
    dispatch('changeMeeting', { otherscreen: available, shareName })
    // A share that is merely reported again leaves the layout alone. The end of one folds the
    // layout back, unless the local user is sharing.
    if (isNew) dispatch('setMeetingLayout', MeetingMode.SPEAKER)
    else if (!available && !state.localSharing) dispatch('setMeetingLayout', foldedLayout(state))
    // The video element may be rendered only once `otherscreen` is set, so this waits for Vue's
    // update.
    void nextTick(joinRemoteScreenSharingLocal)
  }

  // Can be called at any time and repeatedly: it does nothing without a view or a share, or when
  // the view has this stream already.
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

  function stopLocalMeeting(): void {
    stay.abort()
    if (!client) return
    try {
      client.close()
    } catch (error) {
      console.error('[stopMeeting] exception:%s', error)
    }
    // The ref belongs to the whole window, so it is cleared only while it still holds this client.
    if (sfuClient.value === client) sfuClient.value = undefined
    client = remoteShare = undefined
    own.leave()
  }

  // Call the mixin inside a Vue scope. The scope's end stops a meeting that is still running and
  // so frees its devices.
  onScopeDispose(stopLocalMeeting)

  return {
    initLocalMeeting,
    setAudioLocal: (on = false) => own.switchDevice('audio', on),
    setVideoLocal: (on = false) => logged('[setVideo] error:%s', own.switchDevice('video', on)),
    setShareScreenLocal: (screen: number) =>
      logged('[setShareScreenLocal] error:%s', own.setScreenShare(screen)),
    joinRemoteScreenSharingLocal,
    stopLocalMeeting,
  }
}
