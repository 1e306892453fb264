/*
 * Offers the TRTC engine's methods on top of browser captures and an SFU connection, mostly by
 * handing the work on. Devices, volumes and the system sound are written to the window's shared
 * choice, which open captures and outputs follow. Rendering goes to one `EngineViews`, each device
 * test to an effect scope, and a stay in a room to an `EngineRoom`, which emits its events through
 * this object. The views and the mute state are created once and lent to each room in turn.
 */
import { findDevice, listDevices } from '@/renderer/common/capture/capture'
import { ref, type EffectScope } from 'vue'
import { useDeviceChoice } from '../devices/device-choice'
import { Emitter } from '@/renderer/common/emitter'
import type { ReportError } from './capture-errors'
import { listCaptureSources } from './capture-sources'
import { testCamera, testMicrophone, testSpeaker } from './device-tests'
import { EngineRoom } from './engine-room'
import type {
  EngineEvents,
  FillMode,
  RoomParams,
  StreamType,
  TrtcEngine,
  TRTCRenderParams,
} from './engine-types'
import { EngineViews, localUser } from './engine-views'

/**
 * Brings a volume into 0 to 100: 150 becomes 100, -5 becomes 0, and `NaN` becomes 0 through the
 * `||`.
 */
const percent = (volume: number) => Math.min(Math.max(volume || 0, 0), 100)

/** The TRTC engine's interface on the browser's devices and our own SFU. */
export class BrowserEngine extends Emitter<EngineEvents> implements TrtcEngine {
  private readonly choice = useDeviceChoice()
  private readonly views = new EngineViews()
  private readonly tests: { speaker?: EffectScope; microphone?: EffectScope; camera?: EffectScope } = {}
  /**
   * Kept as a field because removing the listener needs the same function that was added.
   */
  private readonly onDeviceChange = () => this.emit('onDeviceChange')
  private readonly fail: ReportError = (code, error) => this.emit('onError', code, String(error))
  private room?: EngineRoom
  private readonly isMuted = ref(false)

  constructor() {
    super()
    navigator.mediaDevices.addEventListener('devicechange', this.onDeviceChange)
  }

  destroy(): void {
    // Done first, so the `onExitRoom` that `exitRoom` emits below reaches nobody.
    this.removeAllListeners()
    navigator.mediaDevices.removeEventListener('devicechange', this.onDeviceChange)
    for (const test of Object.values(this.tests)) test.stop()
    this.exitRoom()
    this.views.clear()
  }

  getMicDevicesList = () => listDevices('audioinput')
  getSpeakerDevicesList = () => listDevices('audiooutput')
  getCameraDevicesList = () => listDevices('videoinput')
  getCurrentMicDevice = () => findDevice('audioinput', this.choice.microphone)
  getCurrentSpeakerDevice = () => findDevice('audiooutput', this.choice.speaker)
  getCurrentCameraDevice = () => findDevice('videoinput', this.choice.video)
  getScreenCaptureSources = listCaptureSources

  setCurrentMicDevice(deviceId: string): void {
    // Writing the choice is enough: an open microphone watches it and changes its input while its
    // outgoing track stays the same.
    this.choice.microphone = deviceId
  }

  setCurrentSpeakerDevice(deviceId: string): void {
    this.choice.speaker = deviceId
  }

  setCurrentCameraDevice(deviceId: string): void {
    this.choice.video = deviceId
  }

  setCurrentSpeakerVolume(volume: number): void {
    this.choice.speakerVolume = percent(volume)
  }

  setCurrentMicDeviceVolume(volume: number): void {
    this.choice.microphoneVolume = percent(volume)
  }

  startSystemAudioLoopback(): void {
    this.choice.systemAudio = true
  }

  stopSystemAudioLoopback(): void {
    this.choice.systemAudio = false
  }

  startSpeakerDeviceTest(soundUrl: string): void {
    // Otherwise the running test's scope would be overwritten in `tests` and could no longer be
    // stopped.
    this.stopSpeakerDeviceTest()
    this.tests.speaker = testSpeaker(soundUrl, volume => this.emit('onTestSpeakerVolume', volume), this.fail)
  }

  startMicDeviceTest(interval: number): void {
    this.stopMicDeviceTest()
    this.tests.microphone = testMicrophone(
      interval,
      volume => this.emit('onTestMicVolume', volume),
      this.fail,
    )
  }

  startCameraDeviceTest(view: HTMLElement): void {
    this.stopCameraDeviceTest()
    this.tests.camera = testCamera(view, this.fail)
  }

  /**
   * The stopped scope stays in `tests`. Stopping it again does nothing, so these calls may be
   * repeated.
   */
  stopSpeakerDeviceTest = () => this.tests.speaker?.stop()
  stopMicDeviceTest = () => this.tests.microphone?.stop()
  stopCameraDeviceTest = () => this.tests.camera?.stop()

  startLocalPreview = (view: HTMLElement) => this.views.start(view, localUser, 'big')
  setLocalViewFillMode = (fillMode: FillMode) => this.views.setFillMode(localUser, 'big', fillMode)
  setLocalRenderParams = ({ fillMode }: TRTCRenderParams) => this.setLocalViewFillMode(fillMode)
  startRemoteView = (userId: string, view: HTMLElement, streamType: StreamType) =>
    this.views.start(view, userId, streamType)
  setRemoteRenderParams = (userId: string, streamType: StreamType, { fillMode }: TRTCRenderParams) =>
    this.views.setFillMode(userId, streamType, fillMode)
  stopRemoteView = (userId: string, streamType: StreamType) => this.views.stop(userId, streamType)

  enterRoom(params: RoomParams): void {
    // Entering another room leaves the former one silently: unlike `exitRoom`, this emits no
    // `onExitRoom`.
    this.room?.close()
    this.room = new EngineRoom(params, this.views, this, this.isMuted)
  }

  muteAllRemoteAudio(mute: boolean): void {
    // The room's voices watch this ref, so it affects those already playing as well as later ones,
    // and it carries over into the next room.
    this.isMuted.value = mute
  }

  exitRoom(): void {
    this.stopSystemAudioLoopback()
    // The system sound is switched off in either case, but `onExitRoom` is emitted only if there
    // was a room to leave.
    if (!this.room) return
    this.room.close()
    this.room = undefined
    this.emit('onExitRoom', 'left')
  }

  setMicrophone = (on: boolean) => this.send(this.room?.client.setMicrophone(on))
  setCamera = (on: boolean) => this.send(this.room?.client.setCamera(on))

  setScreenShare(sourceId: string | null): Promise<boolean> {
    // The computer's sound belongs to the share.
    if (!sourceId) this.stopSystemAudioLoopback()
    // `null` ends the share; an id starts one from that source.
    return this.send(this.room?.client.setScreenShare(sourceId))
  }

  /** It rejects while the connection is lost. The owner switches everything on again after the next join. */
  private async send(switched?: Promise<unknown>): Promise<boolean> {
    // Only a promise that resolves to `false` gives `false`. A rejection counts as `true`, and so
    // does a missing room, where `switched` is undefined.
    return (await switched?.catch(() => true)) !== false
  }
}
