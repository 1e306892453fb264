/*
 * Holds the window's single wrapper around the live engine and turns its methods into engine
 * calls. Operations pass through `call`, which needs an engine and catches failures; those that
 * concern a channel go through `onChannel` first, and device queries become promises in `query`.
 * The constructor obtains the engine, and `destroy` gives it up, after which the same methods do
 * nothing. Views elsewhere follow the wrapper through the shared ref.
 */
import { liveEngineAppId } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import {
  ChannelProfile,
  MirrorMode,
  PreviewType,
  RenderMode,
  type Dimensions,
  type EngineDevice,
} from '@/shared/live-engine'
import type { Id } from '@/shared/records/id'
import type { VideoPreset } from '@/shared/records/live'
import { useStore } from '@/store'
import { computed, shallowRef } from 'vue'
import { publishEngineEvents, removedEvents } from './engine-commands'
import { engineFactory } from './engine-factory'
import type { RtcEngine } from './engine-types'
import { guarded } from './guarded'
import { mixConfigOf, stillPictureConfigOf, type CanvasSources, type Layout } from './mix-config'
import { endPreview, fetchLogPath, logConfigOf, startCameraPreview } from './preview-calls'

export interface VarizadaLiveOptions {
  appId?: string
  appToken?: string
  userId?: string
  /**
   * Without it the operations on a channel are skipped and return undefined.
   */
  channelId?: string
  name?: string
  /** Offers the camera's and the mixed picture to other windows. */
  enableShm?: boolean
  logFilePath?: string | null
}

/** The window's wrapper and its engine, from `ensureVarizadaLive` until the wrapper's `destroy`. */
export const varizadaLive = shallowRef<VarizadaLive>()
/**
 * The wrapper's engine field is not reactive, so this changes only when the ref does. It works
 * because the constructor sets the engine before the wrapper is stored in the ref.
 */
export const rtcEngine = computed(() => varizadaLive.value?.getRtcEngine())

/** The window's wrapper. Creates it for the signed-in user if there is none. */
export async function ensureVarizadaLive(
  options: Pick<VarizadaLiveOptions, 'appId' | 'appToken' | 'enableShm'> = {},
): Promise<VarizadaLive> {
  // An existing wrapper is returned as it is, and the options of this call are ignored.
  if (varizadaLive.value) return varizadaLive.value
  const logFilePath = await fetchLogPath()
  const { user } = useStore().state
  // The id also serves as the channel's id. It is empty when nobody is signed in, and operations
  // on the channel are then skipped.
  const userId = String(user?.identityId || user?.id || '')
  const { appId, appToken, enableShm } = options
  const identity = { userId, channelId: userId, name: user?.name }
  // Two callers may both have found no wrapper and waited for the log path. The second check lets
  // the first of them create it and gives the other the same one, instead of a second wrapper for
  // the same engine.
  return (varizadaLive.value ??= new VarizadaLive({ appId, appToken, enableShm, logFilePath, ...identity }))
}

/** The client's side of one live engine. No exception leaves it: a failed operation returns undefined. */
export class VarizadaLive {
  private rtcEngine?: RtcEngine

  constructor(private readonly options: VarizadaLiveOptions) {
    // If the engine cannot be obtained, the wrapper still exists, but its field stays undefined
    // and its operations return undefined.
    guarded('initVarizadaEngine', () => this.initVarizadaEngine())
  }

  getRtcEngine = () => this.rtcEngine

  /**
   * A list that fails or takes too long comes back empty, and a current device comes back as null,
   * so callers cannot tell a failure from a missing device.
   */
  getVideoDevices = () => this.query<EngineDevice[]>((rtc, answer) => rtc.getVideoDevices(answer), 15_000, [])
  getAudioRecordingDevices = () =>
    this.query<EngineDevice[]>((rtc, answer) => rtc.getAudioRecordingDevices(answer), 10_000, [])
  getAudioPlaybackDevices = () =>
    this.query<EngineDevice[]>((rtc, answer) => rtc.getAudioPlaybackDevices(answer), 5000, [])
  getCurrentVideoDevice = () =>
    this.query<EngineDevice | null>((rtc, answer) => rtc.getCurrentVideoDevice(answer), 5000, null)
  getCurrentAudioRecordingDevice = () =>
    this.query<EngineDevice | null>((rtc, answer) => rtc.getCurrentAudioRecordingDevice(answer), 5000, null)
  getCurrentAudioPlaybackDevice = () =>
    this.query<EngineDevice | null>((rtc, answer) => rtc.getCurrentAudioPlaybackDevice(answer), 5000, null)

  /** Returns the renderer id; a negative one is a failure. */
  previewCameraView(view?: HTMLElement | null): number | undefined {
    return view ? this.call('previewCameraView', rtc => startCameraPreview(rtc, view)) : undefined
  }

  previewCanvasView(view: HTMLElement): number | undefined {
    return this.call('previewCanvasView', rtc => {
      const rendererId = rtc.bindLocalVideoView(view)
      rtc.setLocalRenderMode(
        rendererId,
        RenderMode.kScaleToFitWithCropping,
        MirrorMode.kVideoMirrorModeEnabled,
      )
      const start = (engine: RtcEngine) => engine.startPreview(rendererId, PreviewType.kPreviewTypeMixedVideo)
      // A start that is refused is tried once more after two seconds, and the second result is not
      // looked at. Going through `call` again matters, because the wrapper may have been destroyed
      // by then. The id is returned in both cases, as the view is already bound.
      if (start(rtc) !== 0) setTimeout(() => this.call('previewCanvasView', start), 2000)
      return rendererId
    })
  }

  stopPreview = (rendererId?: number | null) => this.call('stopPreview', rtc => endPreview(rtc, rendererId))

  setScreenShare = (captureId: Id) =>
    this.onChannel('setScreenShare', (rtc, channel) => rtc.startScreenCaptureByDisplayId(channel, captureId))

  stopScreenCapture(): void {
    this.onChannel('stopScreenCapture', (rtc, channel) => rtc.stopScreenCapture(channel))
  }

  setCanvasConfig(layout: Layout, sources: CanvasSources = {}): void {
    this.onChannel('setCanvasConfig', (rtc, channel) =>
      rtc.setMixPushConfig([channel], mixConfigOf(layout, sources)),
    )
  }

  setPushImageConfig(layout: Layout, dimensions?: Dimensions): void {
    this.onChannel('setPushImageConfig', (rtc, channel) =>
      rtc.setMixPushConfig([channel], stillPictureConfigOf(layout, dimensions)),
    )
  }

  /**
   * Each missing field falls back on its own: a preset with only a bitrate of 2000 still gives 960
   * x 540 at 15 frames a second, with a minimum bitrate of 500.
   */
  setVideoEncoderConfiguration(preset: Partial<VideoPreset> = {}): void {
    this.onChannel('setVideoEncoderConfiguration', (rtc, channel) =>
      rtc.setVideoEncoderConfiguration(channel, {
        dimensions: preset.dimensions ?? { width: 960, height: 540 },
        framerate: preset.framerate ?? 15,
        min_framerate: 5,
        bitrate: preset.bitrate ?? 1000,
        min_bitrate: preset.min_bitrate ?? 500,
        profile: ChannelProfile.kChannelProfileLive,
        mirror_mode: MirrorMode.kVideoMirrorModeAuto,
        use_hardware_encoder: preset.useHardwareEncoder ?? false,
      }),
    )
  }

  /** 0 means accepted; "PushStreamSuccess" follows once the stream is going out. Replaces a running push. */
  startPush({ pushUrl }: { pushUrl?: string | null } = {}): number | undefined {
    // A missing address gives -1 without asking the engine, while a missing channel, a missing
    // engine or an exception gives undefined. Only 0 may be read as accepted.
    if (!pushUrl) return -1
    const appToken = this.options.appToken || deployment.liveEngineAppToken
    return this.onChannel('startPush', (rtc, channel) => rtc.startPush(channel, pushUrl, appToken))
  }

  stopPush(): void {
    this.onChannel('stopPush', (rtc, channel) => rtc.stopPush(channel))
  }

  startPushImage = (picture: Uint8Array) =>
    this.onChannel('startPushImage', (rtc, channel) => rtc.startPushImage(channel, picture))

  stopPushImage = () => this.onChannel('stopPushImage', (rtc, channel) => rtc.stopPushImage(channel))

  removeEvents(): void {
    this.call('removeEvents', rtc => removedEvents.forEach(name => rtc.removeAllListeners(name)))
  }

  /** Ends the push and frees every device. Calling it again does not touch a newer engine. */
  destroy(): void {
    // The calls here need the engine, so the field is cleared last. On a second call it is already
    // undefined, and each of them is skipped.
    this.removeEvents()
    if (this.options.enableShm) this.call('destroy', rtc => rtc.disableRenderingVideoToShm())
    // A newer wrapper may have taken this one's place in the ref, and it must stay there.
    if (varizadaLive.value === this) varizadaLive.value = undefined
    this.call('destroy', engineFactory.destroy)
    this.rtcEngine = undefined
  }

  private initVarizadaEngine(): void {
    const { appId, userId, enableShm, logFilePath } = this.options
    this.rtcEngine = engineFactory.sharedInstance({
      appId: appId || liveEngineAppId,
      appVersion: '1.0.0',
      userId,
      deviceId: null,
      logConfig: logConfigOf(logFilePath),
    })
    publishEngineEvents(this.rtcEngine)
    if (enableShm) this.rtcEngine.enableRenderingVideoToShm()
  }

  private call<Result>(name: string, operation: (rtc: RtcEngine) => Result): Result | undefined {
    // Gives undefined without running the operation when there is no engine.
    return guarded(name, () => this.rtcEngine && operation(this.rtcEngine))
  }

  private onChannel(name: string, operation: (rtc: RtcEngine, channel: string) => number) {
    const { channelId } = this.options
    // The channel's id is read at each call and handed on, so the operations need not check it
    // themselves.
    return channelId ? this.call(name, rtc => operation(rtc, channelId)) : undefined
  }

  /** Resolves with `otherwise` if the engine fails or does not answer in time. */
  private query<Answer>(
    ask: (rtc: RtcEngine, answer: (answer: Answer) => void) => void,
    timeout: number,
    otherwise: Answer,
  ): Promise<Answer> {
    return new Promise(resolve => {
      // The timer must exist before the engine is asked, since an engine may answer at once and
      // `answer` clears it. Whichever comes first settles the promise, and a late answer has no
      // effect.
      const timer = setTimeout(resolve, timeout, otherwise)
      function answer(value: Answer) {
        clearTimeout(timer)
        resolve(value)
      }
      // The answer itself may come much later, so `true` only says that the question was put. With
      // no engine, or after an exception, it is undefined and the fallback is given without
      // waiting for the timeout.
      const isAsked = this.call('device query', rtc => {
        ask(rtc, answer)
        return true
      })
      if (!isAsked) answer(otherwise)
    })
  }
}
