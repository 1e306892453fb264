/*
 * Turns browser capture, mixing and encoding into the engine interface the live uses. Setters
 * hardly touch a device themselves: they write the stored device choice or the `wanted` flags, and
 * the captures and the sound mixer react to those. A ticker pulls the newest camera and screen
 * pictures, mixes them, and hands the frame to the previews, the shared pictures and the stream of
 * the running push, while the sound reaches that push as one lasting track. Results that come
 * later, failures among them, are emitted as events. The engine lives in scopes of its own, so it
 * runs until `destroy` is called.
 */
import { bridge } from '@/renderer/common/bridge'
import { findDevice, listDevices } from '@/renderer/common/capture/capture'
import { canCaptureSystemAudio } from '@/renderer/common/capture/system-audio'
import { Emitter } from '@/renderer/common/emitter'
import { i18n } from '@/renderer/ui/i18n'
import {
  cameraError,
  MediaDeviceState,
  MediaDeviceType,
  PreviewType,
  PushStreamState,
  screenError,
  screenRefused,
  type CaptureRecord,
  type EncoderConfig,
  type EngineDevice,
  type MirrorMode,
  type MixPushConfig,
  type RenderMode,
} from '@/shared/live-engine'
import { isPushUrl } from '@/shared/push-url'
import type { Id } from '@/shared/records/id'
import type { LiveResource } from '@/shared/records/live'
import { useLocalStorage } from '@vueuse/core'
import { effectScope, type EffectScope } from 'vue'
import { useSoundMixer } from './audio/sound-mixer'
import { playTestSound } from './audio/test-sound'
import { listCaptureRecords } from './capture-records'
import { deviceChoiceKey, toEngineDevice, watchDevices } from './devices'
import type { EngineEvents, RtcEngine } from './engine-types'
import { probeNetwork } from './network-probe'
import { FlvStream } from './push/flv-stream'
import type { VideoSettings } from './push/h264-encoder'
import { Push } from './push/push'
import { SharedPictures } from './shared-pictures/shared-pictures'
import { Ticker } from './ticker'
import { Mixer } from './video/mixer'
import { Previews } from './video/previews'
import { useVideoCaptures } from './video/video-captures'

const { kPreviewTypeCameraOnly: cameraOnly, kPreviewTypeMixedVideo: mixedVideo } = PreviewType

/** The codes of the "error" event, with their texts. */
const errors = {
  camera: [cameraError, 'live.ErrorVideoDevice'],
  microphone: [2, 'live.ErrorMicrophoneDevice'],
  screen: [screenError, 'live.ErrorScreenCapture'],
  screenRefused: [screenRefused, 'live.ErrorScreenCapture'],
  screenPermission: [screenError, 'meeting.nopermissiontoshare'],
  system: [4, 'live.ErrorSystemAudio'],
  speaker: [5, 'live.ErrorSpeaker'],
  picture: [6, 'live.ErrorPicture'],
  soundCard: [7, 'live.ErrorSoundCard'],
} as const

/** With the sound it fits a line of 300 kbit/s. Key frames alone would take more than that if they came every second. */
const lowestStep = { bitrate: 120, keyFrameInterval: 4000 }

/**
 * Holds until the first `setVideoEncoderConfiguration`. Its frame rate also sets the ticker's
 * first pace.
 */
const defaultEncoding = {
  framerate: 15,
  min_framerate: 5,
  bitrate: 1000,
  min_bitrate: 500,
  use_hardware_encoder: false,
}

/**
 * Browsers reject a capture with NotAllowedError when permission is denied, which tells a refusal
 * from a capture that broke.
 */
const isRefusal = (error: unknown) => error instanceof DOMException && error.name === 'NotAllowedError'

/** Runs a step that cannot be refused, and gives the engine's result for that. */
function accept(step: () => unknown): number {
  // The step's own result is dropped and a promise is not awaited, so a device that fails to open
  // later shows up as an "error" event and not in this 0.
  step()
  return 0
}

/** The live engine on the browser's devices and encoders. The main process's ffmpeg speaks RTMP for it. */
export class BrowserLiveEngine extends Emitter<EngineEvents> implements RtcEngine {
  /**
   * Detached, so a component that happens to create the engine does not end its effects. It must
   * stay above the fields that call `inScope`, because fields are initialised in order.
   */
  private readonly scope = effectScope(true)
  private readonly lifetime = new AbortController()
  /** Shared by all windows, so that a choice in the settings holds for this live and the next. */
  private readonly choice = this.inScope(() =>
    useLocalStorage(
      deviceChoiceKey,
      { camera: '', microphone: '', speaker: '', noiseReduction: true, volume: 100 },
      { writeDefaults: false, mergeDefaults: true, flush: 'sync' },
    ),
  )
  /**
   * Only a refused screen gets a code of its own. A refused camera is reported with the ordinary
   * camera code.
   */
  private readonly video = this.inScope(() =>
    useVideoCaptures(
      () => this.choice.value.camera,
      (source, error) => this.fail(source === 'screen' && isRefusal(error) ? 'screenRefused' : source, error),
    ),
  )
  private readonly sound = this.inScope(() =>
    useSoundMixer(() => this.choice.value, {
      // Listeners take a volume and an energy. The mixer measures one level, so it is passed for
      // both.
      onLevel: (source, level) =>
        this.emit(
          source === 'test' ? 'reportAudioVolumeIndicationOfMic' : 'onAudioVolumeIndication',
          level,
          level,
        ),
      onError: (source, error) => this.fail(source, error),
    }),
  )
  private readonly mixer = new Mixer(error => this.fail('picture', error))
  private readonly previews = new Previews()
  private readonly shared = new SharedPictures(this)
  private readonly ticker = new Ticker(defaultEncoding.framerate, () => this.onTick())
  private encoding = defaultEncoding
  /**
   * Read when a push starts, to decide whether its streams carry video, and again in every tick,
   * to decide whether they get pictures.
   */
  private hasVideo = false
  /**
   * Set by the first mix configuration and not reset afterwards. Until then the mixed preview is
   * drawn without a picture.
   */
  private hasMix = false
  private useGpu = true
  private ticks = 0
  private push?: Push
  private speakerTest?: EffectScope
  private stopProbe?: () => void

  constructor() {
    super()
    watchDevices(change => this.onDeviceChange(change), this.lifetime.signal)
  }

  destroy(): void {
    // Listeners go first, so that events caused by the steps below no longer reach them.
    this.removeAllListeners()
    this.stopPush()
    this.stopNetworkProbeTest()
    this.stopPlaybackDeviceTest()
    this.setScreenCaptureExcludingWindowsById([])
    this.lifetime.abort()
    // The ticker has to stop before the mixer closes, or a later tick would still try to mix.
    this.ticker.stop()
    this.scope.stop()
    this.shared.setEnabled(false)
    this.previews.clear()
    this.mixer.close()
  }

  // ── Sources

  enableVideo = () => accept(() => (this.hasVideo = true))
  /**
   * Switches the camera off as well. `enableVideo` does not bring it back; that takes
   * `enableLocalVideo`.
   */
  disableVideo = () => accept(() => (this.hasVideo = this.video.wanted.camera = false))
  enableLocalVideo = () => accept(() => (this.video.wanted.camera = true))
  disableLocalVideo = () => accept(() => (this.video.wanted.camera = false))
  enableLocalAudio = () => accept(() => (this.sound.wanted.microphone = true))
  disableLocalAudio = () => accept(() => (this.sound.wanted.microphone = false))
  enableAudioInternalRecording = () => accept(() => (this.sound.wanted.system = true))
  disableAudioInternalRecording = () => accept(() => (this.sound.wanted.system = false))
  /**
   * `wanted.screen` is either false or the id as a string. An empty id is turned down with -1 and
   * leaves a running capture alone.
   */
  startScreenCaptureByDisplayId = (_channel: string, captureId: Id) =>
    captureId ? accept(() => (this.video.wanted.screen = String(captureId))) : -1
  stopScreenCapture = () => accept(() => (this.video.wanted.screen = false))
  /**
   * The 0 is returned before the main process has answered.
   */
  setScreenCaptureExcludingWindowsById = (ids: number[]) => accept(() => void this.excludeWindows([...ids]))

  pullVirtualSoundCardInfo(): void {
    const report = (exists: boolean) => this.emit('pullVirtualSoundCardInfo', exists)
    // The answer arrives as an event, and a check that fails counts as false.
    this.answer(canCaptureSystemAudio(), report, false)
  }

  /** The client ships no driver, so the teacher is told what to install. */
  installVirtualSoundCard(): number {
    this.fail('soundCard', 'none installed')
    return -1
  }

  // ── Devices

  getVideoDevices = this.deviceList('videoinput')
  getAudioRecordingDevices = this.deviceList('audioinput')
  getAudioPlaybackDevices = this.deviceList('audiooutput')
  getCurrentVideoDevice = this.currentDevice('videoinput', 'camera')
  getCurrentAudioRecordingDevice = this.currentDevice('audioinput', 'microphone')
  getCurrentAudioPlaybackDevice = this.currentDevice('audiooutput', 'speaker')
  getScreenDisplaysInfo = this.captureList('screen')
  getScreenWindowsInfo = this.captureList('window')
  /**
   * Writing the choice is enough: the captures read it through getters, and the synchronous flush
   * stores it at once.
   */
  setVideoDevice = (deviceId: string) => accept(() => (this.choice.value.camera = deviceId))
  setAudioRecordingDevice = (deviceId: string) => accept(() => (this.choice.value.microphone = deviceId))
  /**
   * A running speaker test moves along, since it reads this choice inside a `watchEffect`.
   */
  setAudioPlaybackDevice = (deviceId: string) => accept(() => (this.choice.value.speaker = deviceId))

  getAudioRecordingVolume = () => this.choice.value.volume
  /**
   * Keeps the stored volume within 0 to 100: 150 becomes 100, -5 becomes 0, and NaN becomes 0
   * through `volume || 0`.
   */
  adjustRecordingVolume = (volume: number) =>
    accept(() => (this.choice.value.volume = Math.min(Math.max(volume || 0, 0), 100)))
  isNoiseReductionEnabled = () => this.choice.value.noiseReduction
  enableNoiseReduction = (enable: boolean) => accept(() => (this.choice.value.noiseReduction = enable))
  /**
   * The interval is in milliseconds between two level reports. 0 means no test, which is how the
   * next method ends it.
   */
  startMicDeviceTest = (interval = 200) => accept(() => (this.sound.wanted.test = interval))
  stopMicDeviceTest = () => accept(() => (this.sound.wanted.test = 0))
  /**
   * Stopping a scope twice does no harm, so the ended test can stay in the field.
   */
  stopPlaybackDeviceTest = () => accept(() => this.speakerTest?.stop())

  /** Takes over from a microphone test, which would keep the microphone open even while it is switched off. */
  enableAudioVolumeIndication(interval: number, enable: boolean): number {
    if (enable) this.stopMicDeviceTest()
    this.sound.wanted.indication = enable ? interval : 0
    return 0
  }

  /**
   * The 0 comes before the sound plays; a failure to play follows as an "error" event. The test
   * gets a detached scope, so that it ends with `stopPlaybackDeviceTest` and not with the caller's
   * component.
   */
  startPlaybackDeviceTest(soundUrl: string): number {
    this.stopPlaybackDeviceTest()
    this.speakerTest = effectScope(true)
    this.speakerTest.run(() =>
      playTestSound(
        soundUrl,
        () => this.choice.value.speaker,
        level => this.emit('reportAudioVolumeIndicationOfSpeakers', level, level),
        error => this.fail('speaker', error),
      ),
    )
    return 0
  }

  // ── The picture

  setMixPushConfig(_channels: string[], config: MixPushConfig): number {
    this.hasMix = true
    this.mixer.setConfig(config)
    // Has to follow the new layout, because the capture widths are worked out from it.
    this.fitCaptures()
    return 0
  }

  setVideoEncoderConfiguration(_channel: string, config: EncoderConfig): number {
    this.encoding = config
    // The mixer gets a copy of the size, so changing the caller's object later does not resize the
    // picture.
    this.mixer.setEncoderSize({ ...config.dimensions })
    this.ticker.setRate(config.framerate)
    this.fitCaptures()
    return 0
  }

  /**
   * An empty picture or a scale of 0 or less is refused with -1. Otherwise the mixer's result is
   * returned, and the id in it is what moving and removing ask for.
   */
  addWatermark = (picture: Uint8Array, x: number, y: number, scale: number) =>
    picture.byteLength > 0 && scale > 0 ? this.mixer.addWatermark(picture, x, y, scale) : -1
  removeWatermark = (id: number) => (this.mixer.removeWatermark(id) ? 0 : -1)
  updateWatermarkPosition = (id: number, x: number, y: number) =>
    this.mixer.moveWatermark(id, x, y) ? 0 : -1
  setFixResouceLevel = (levels: readonly LiveResource[]) => accept(() => this.mixer.setLevels(levels))
  startPushImage = (_channel: string, picture: Uint8Array) => accept(() => this.mixer.setStill(picture))
  stopPushImage = () => accept(() => this.mixer.setStill(undefined))

  bindLocalVideoView = (view: HTMLElement) => this.previews.bind(view)
  unBindLocalVideoView = (rendererId: number) => this.previews.unbind(rendererId)
  setLocalRenderMode = (rendererId: number, mode: RenderMode, mirror: MirrorMode) =>
    this.previews.setMode(rendererId, mode, mirror)
  startPreview = (rendererId: number, type: PreviewType) => this.previews.start(rendererId, type)
  stopPreview = (rendererId: number) => this.previews.stop(rendererId)
  enableRenderingVideoToShm = () => accept(() => this.shared.setEnabled(true))
  disableRenderingVideoToShm = () => accept(() => this.shared.setEnabled(false))

  /** Mixing never uses the GPU; this is about encoding. */
  setUseWebGl(enable: boolean): void {
    // Takes effect with the next mixed frame, even during a push, as the settings are built anew
    // for each one.
    this.useGpu = enable
  }

  // ── The push

  startPush(channel: string, pushUrl: string): number {
    // A bad address is refused before anything changes, so a push that is already running goes on.
    if (!isPushUrl(pushUrl)) return -1
    this.stopPush()
    // Taken once for the whole push: calling `enableVideo` afterwards does not add video to the
    // streams it opens.
    const sources = { sound: this.sound.track, hasVideo: this.hasVideo }
    // Lets the mixer open the microphone and the system sound, as far as those are switched on.
    this.sound.wanted.isPushing = true
    this.push = new Push(pushUrl, {
      openStream: handlers => new FlvStream(sources, handlers),
      onState: (state, error) => {
        // The failed push is cleared before the event goes out. The other way round, a listener
        // that starts a new push at once would see it stopped again.
        if (state === PushStreamState.FAILED) this.stopPush()
        // From here on the push itself tells how good the network is.
        if (state === PushStreamState.RUNNING) this.stopNetworkProbeTest()
        this.emit('pushStreamStateChanged', channel, state, error)
      },
      onStats: stats => this.emit('getPushStats', channel, stats),
      onQuality: quality => this.emit('getNetworkQuality', quality),
    })
    // Says only that the push was set up. Whether it succeeds is told by `pushStreamStateChanged`.
    return 0
  }

  stopPush(): number {
    this.push?.stop()
    this.push = undefined
    // Releases the push's claim on the sound devices. The microphone stays open while a test or
    // the volume indication still needs it.
    this.sound.wanted.isPushing = false
    return 0
  }

  startNetworkProbeTest(): number {
    // A probe that is already running is kept, so repeated calls do not start a second one.
    this.stopProbe ??= probeNetwork(quality => this.emit('getNetworkQuality', quality))
    return 0
  }

  stopNetworkProbeTest(): number {
    this.stopProbe?.()
    this.stopProbe = undefined
    return 0
  }

  /** Makes one frame for everybody who wants it. */
  private onTick(): void {
    // The push is read once here, so the stream and the quality used below belong to the same one.
    const { previews, shared, push } = this
    const camera = this.video.camera.picture
    previews.draw(cameraOnly, camera)
    shared.offer(cameraOnly, camera !== undefined)
    if (camera) shared.write(cameraOnly, camera)

    shared.offer(mixedVideo, this.hasMix)
    const stream = this.hasVideo ? push?.stream : undefined
    // Mixing is skipped when no stream, preview or reader of the shared picture would use the
    // result.
    if (!stream && !previews.isWatched(mixedVideo) && !shared.isRead(mixedVideo)) return
    const mixed = this.mixer.mix({ camera, screen: this.video.screen.picture })
    // Without a push the quality counts as 1, which selects the full settings.
    const settings = this.videoSettings(push?.quality ?? 1)
    // The stream may need fewer frames than the previews. At 15 frames a second and a reduced rate
    // of 5 this is 3, so the stream gets one mixed frame in three, while the previews still get
    // them all.
    const everyNth = Math.round(this.encoding.framerate / settings.framerate)
    if (this.ticks++ % everyNth === 0) stream?.addPicture(mixed, settings)
    previews.draw(mixedVideo, this.hasMix ? mixed : undefined)
    shared.write(mixedVideo, mixed)
  }

  /** A congested network first costs sharpness, then frames. */
  private videoSettings(quality: number): VideoSettings {
    // With the default encoding, quality 1 or 2 gives 1000 kbit/s at 15 frames, 3 gives 500 at 15,
    // and 4 gives 500 at 5. From 5 on, `lowestStep` lowers the bitrate to 120 and spreads the key
    // frames to 4 seconds; it must be spread last to override the values above it.
    const { bitrate, min_bitrate, framerate, min_framerate, use_hardware_encoder } = this.encoding
    return {
      ...this.mixer.size,
      bitrate: quality >= 3 ? min_bitrate : bitrate,
      keyFrameInterval: 1000,
      framerate: quality >= 4 ? min_framerate : framerate,
      useHardware: use_hardware_encoder && this.useGpu,
      ...(quality >= 5 && lowestStep),
    }
  }

  private async excludeWindows(ids: number[]): Promise<void> {
    const hasChanged = await bridge.invoke('live-exclude-windows', ids)
    // A capture leaves out only the windows that were excluded before it began.
    if (hasChanged && bridge.platform === 'darwin') this.video.reopenScreen()
  }

  private fitCaptures(): void {
    // Each capture is asked for the width its picture has in the mix. This has to run again
    // whenever the layout or the encoder size changes.
    this.video.wanted.cameraWidth = this.mixer.widthOf('camera')
    this.video.wanted.screenWidth = this.mixer.widthOf('screen')
  }

  private onDeviceChange(change: EngineEvents['audioDeviceStateChanged']): void {
    const [deviceId, , type, state] = change
    // A new system default replaces the stored choice, even one made by hand.
    if (state === MediaDeviceState.kMediaDeviceStateAudioDefaultInputDeviceChanged)
      this.setAudioRecordingDevice(deviceId)
    if (state === MediaDeviceState.kMediaDeviceStateAudioDefaultOutputDeviceChanged)
      this.setAudioPlaybackDevice(deviceId)
    const isPlugged = state === MediaDeviceState.kMediaDeviceStatePlugged
    if (isPlugged && type === MediaDeviceType.kMediaDeviceTypeAudioRecording)
      this.sound.onMicrophonePlugged(deviceId)
    const isCamera = type === MediaDeviceType.kMediaDeviceTypeVideoCapture
    // Emitted last, so a listener that asks for the current device already gets the new choice.
    this.emit(isCamera ? 'videoDeviceStateChanged' : 'audioDeviceStateChanged', ...change)
  }

  private fail(what: keyof typeof errors, cause: unknown): void {
    console.error(`[live] ${what}:`, cause)
    // Listeners get the code and the translated text; the cause itself goes only to the console.
    const [code, text] = errors[what]
    this.emit('error', '', code, i18n.t(text))
  }

  private inScope<Result>(setUp: () => Result): Result {
    // `run` gives undefined on a stopped scope, so this may be called only before `destroy`. The
    // fields do so during construction.
    return this.scope.run(setUp)!
  }

  private answer<Answer>(
    query: Promise<Answer>,
    callback: (answer: Answer) => void,
    otherwise: Answer,
  ): void {
    // The catch stands before the callback, so a failed query still answers, with `otherwise`,
    // after a warning event.
    void query
      .catch((error: unknown) => {
        this.emit('warning', '', 0, String(error))
        return otherwise
      })
      .then(callback)
  }

  private deviceList(kind: MediaDeviceKind) {
    return (callback: (devices: EngineDevice[]) => void) =>
      this.answer(listDevices(kind), devices => callback(devices.map(toEngineDevice)), [])
  }

  private currentDevice(kind: MediaDeviceKind, name: 'camera' | 'microphone' | 'speaker') {
    // The choice is read at each call, not when the field is set up. The callback gets null if no
    // device is found.
    return (callback: (device: EngineDevice | null) => void) =>
      this.answer(
        findDevice(kind, this.choice.value[name]),
        device => callback(device ? toEngineDevice(device) : null),
        undefined,
      )
  }

  private captureList(type: 'screen' | 'window') {
    // Null marks a failed listing and is kept apart from an empty one: the callback gets false
    // with no records for the first, true with no records for the second. The inner catch reports
    // an "error" event, so `answer` has nothing left to warn about.
    return (callback: (success: boolean, records: CaptureRecord[]) => void) =>
      this.answer<CaptureRecord[] | null>(
        listCaptureRecords(type).catch((error: unknown) => {
          // macOS lists nothing without the permission to record the screen.
          this.fail(bridge.platform === 'darwin' ? 'screenPermission' : 'screen', error)
          return null
        }),
        records => callback(records !== null, records ?? []),
        null,
      )
  }
}
