/*
 * Joins a room through an SFU client as soon as it is constructed and translates the client's
 * events for the engine's listeners. Video and screen tracks go to the shared views, as `big` and
 * `sub`, while each user's sound gets an audio element in an effect scope of its own. A stay ends
 * either through `close`, called by the owner, or when the client reports that it has left, and
 * both ways free the voices and the views.
 */
import { finalCloseCode } from '@/shared/sfu-messages'
import { effectScope, onScopeDispose, watchEffect, type EffectScope, type Ref } from 'vue'
import { useSpeakerOutput } from '../devices/speaker-output'
import type { Emitter } from '@/renderer/common/emitter'
import { describeBrowser } from '../sfu/browser-description'
import type { Availability } from '../sfu/room-types'
import { SfuRoomClient } from '../sfu/sfu-room-client'
import { captureErrorCode } from './capture-errors'
import { EngineError, type EngineEvents, type RoomParams, type StreamType } from './engine-types'
import { localUser, type EngineViews } from './engine-views'

const deviceNames = { audio: 'microphone', video: 'camera', screen: 'screen' } as const

/** One stay in a room: turns the SFU client's events into the engine's, feeds the views and plays the voices. */
export class EngineRoom {
  readonly client: SfuRoomClient
  private readonly voices = new Map<string, EffectScope>()

  constructor(
    { roomId, userId, token, name = '', avatar }: RoomParams,
    private readonly views: EngineViews,
    private readonly engine: Emitter<EngineEvents>,
    private readonly isMuted: Ref<boolean>,
  ) {
    this.client = new SfuRoomClient({
      roomId,
      peerId: userId,
      token,
      displayName: name,
      avatar,
      device: describeBrowser(),
      useSimulcast: true,
      useSharingSimulcast: true,
      skipsMicrophoneCheck: true,
    })
    // Subscribing comes before joining so that no early event is missed.
    this.subscribe()
    this.client.join()
  }

  /** No event follows. */
  close(): void {
    // Removed first, so nothing the client emits while closing is passed on.
    this.client.removeAllListeners()
    this.client.close()
    // `setVoice` without a track deletes the entry; a `Map` allows this during iteration.
    for (const userId of this.voices.keys()) this.setVoice(userId)
    this.views.clear()
  }

  private subscribe(): void {
    const { client, engine } = this
    client.on('joinedChannel', () => engine.emit('onEnterRoom'))
    client.on('exitRoom', ({ closeCode }) => this.onClosedByItself(closeCode === finalCloseCode))
    client.on('userJoined', ({ id, displayName: name, avatar }) =>
      engine.emit('onUserJoined', id, { name, avatar }),
    )
    client.on('userLeaveRoom', ({ peerId }) => engine.emit('onUserLeft', peerId))
    client.on('activeSpeaker', ({ uid, volume }) => engine.emit('onActiveSpeaker', uid, volume))
    client.on('userAudioAvailable', ({ uid, available, consumer }) => {
      // When the sound is no longer available, the missing track ends the voice.
      this.setVoice(uid, available ? consumer.track : undefined)
      engine.emit('onUserAudioAvailable', uid, available)
    })
    client.on('userVideoAvailable', event => {
      this.setFeed(event, 'big')
      engine.emit('onUserVideoAvailable', event.uid, event.available)
    })
    client.on('userScreenAvailable', event => {
      this.setFeed(event, 'sub')
      engine.emit('onUserScreenAvailable', event.uid, event.available)
    })
    // The user's own picture comes from the local track and, unlike a remote feed, has no `hold`.
    client.on('localVideoAvailable', ({ available, videoProduce: { track } }) =>
      this.views.setFeed(localUser, 'big', available ? { track } : undefined),
    )
    // The client's key is first turned into a device name: `audio` with a `NotReadableError` is
    // reported as `microphoneBusy`.
    client.on('captureFailed', ({ key, error }) =>
      engine.emit('onError', captureErrorCode(deviceNames[key], error), String(error)),
    )
    client.on('captureLost', ({ key }) => engine.emit('onCaptureLost', key))
    client.on('shutProducer', ({ kind }) => engine.emit('onCaptureLost', kind))
  }

  private onClosedByItself(isKicked: boolean): void {
    // The room is already closed when the engine's listeners hear of it. Being kicked gives only
    // `onExitRoom`; any other end gives an `onError` before it.
    this.close()
    if (!isKicked) this.engine.emit('onError', EngineError.enterRoom, 'The room cannot be reached')
    this.engine.emit('onExitRoom', isKicked ? 'kicked' : 'failed')
  }

  private setFeed({ uid, available, consumer: { id, track } }: Availability, streamType: StreamType): void {
    // Bound to this consumer's id, so a later feed of the same user brings its own `hold`.
    const hold = () => this.client.holdVideo(id)
    this.views.setFeed(uid, streamType, available ? { track, hold } : undefined)
  }

  private setVoice(userId: string, track?: MediaStreamTrack): void {
    // The old voice ends before a new one starts, so a user is never heard through two elements.
    this.voices.get(userId)?.stop()
    this.voices.delete(userId)
    if (track) this.voices.set(userId, playVoice(track, this.isMuted))
  }
}

function playVoice(track: MediaStreamTrack, isMuted: Ref<boolean>): EffectScope {
  // Detached, so the voice lasts until `setVoice` stops it, whatever scope was active when the
  // event came.
  const scope = effectScope(true)
  scope.run(() => {
    const audio = new Audio()
    audio.autoplay = true
    // Muting only silences the element, which goes on playing, so unmuting takes effect at once.
    watchEffect(() => (audio.muted = isMuted.value))
    audio.srcObject = new MediaStream([track])
    document.body.append(audio)
    useSpeakerOutput(audio)
    onScopeDispose(() => {
      audio.srcObject = null
      audio.remove()
    })
  })
  return scope
}
