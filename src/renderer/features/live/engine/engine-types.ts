import type { Emitter } from '@/renderer/common/emitter'
import type {
  CaptureRecord,
  EncoderConfig,
  EngineDevice,
  MediaDeviceState,
  MediaDeviceType,
  MirrorMode,
  MixPushConfig,
  PreviewType,
  PushStats,
  PushStreamError,
  PushStreamState,
  RenderMode,
} from '@/shared/live-engine'
import type { Id } from '@/shared/records/id'
import type { LiveResource } from '@/shared/records/live'

type Level = [volume: number, energy: number]
type DeviceChange = [id: string, name: string, type: MediaDeviceType, state: MediaDeviceState]

export interface EngineEvents {
  error: [channel: string, code: number, message: string]
  warning: [channel: string, code: number, message: string]
  pushStreamStateChanged: [channel: string, state: PushStreamState, error: PushStreamError]
  /** Levels are 0 to 100. */
  reportAudioVolumeIndicationOfMic: Level
  onAudioVolumeIndication: Level
  reportAudioVolumeIndicationOfSpeakers: Level
  /** 1 is the best, 3 and more poor, 6 no connection. */
  getNetworkQuality: [quality: number]
  getPushStats: [channel: string, stats: PushStats]
  pullVirtualSoundCardInfo: [exists: boolean]
  shmLocalRenderStarted: [shmId: string]
  shmLocalRenderStopped: [shmId: string]
  shmLocalMixRenderStarted: [shmId: string]
  shmLocalMixRenderStopped: [shmId: string]
  audioDeviceStateChanged: DeviceChange
  videoDeviceStateChanged: DeviceChange
}

/** Shows pictures in elements. The engine does this for its own window, the reader for the others. */
export interface PreviewOperations {
  /** Puts a canvas into the element. Returns a renderer id from 1, or -1. */
  bindLocalVideoView(view: HTMLElement): number
  unBindLocalVideoView(rendererId: number): number
  setLocalRenderMode(rendererId: number, mode: RenderMode, mirror: MirrorMode): number
  startPreview(rendererId: number, type: PreviewType): number
  stopPreview(rendererId: number): number
  setUseWebGl(enable: boolean): void
}

/**
 * Captures, mixes, encodes and pushes. A result of 0 means accepted; a device that then cannot be opened is
 * reported by the "error" event.
 */
export interface RtcEngine
  extends PreviewOperations, Pick<Emitter<EngineEvents>, 'on' | 'off' | 'removeAllListeners'> {
  /** Without video a push carries sound only. */
  enableVideo(): number
  disableVideo(): number
  enableLocalVideo(): number
  disableLocalVideo(): number
  enableLocalAudio(): number
  disableLocalAudio(): number

  getVideoDevices(answer: (devices: EngineDevice[]) => void): void
  getAudioRecordingDevices(answer: (devices: EngineDevice[]) => void): void
  getAudioPlaybackDevices(answer: (devices: EngineDevice[]) => void): void
  getCurrentVideoDevice(answer: (device: EngineDevice | null) => void): void
  getCurrentAudioRecordingDevice(answer: (device: EngineDevice | null) => void): void
  getCurrentAudioPlaybackDevice(answer: (device: EngineDevice | null) => void): void
  setVideoDevice(deviceId: string): number
  setAudioRecordingDevice(deviceId: string): number
  setAudioPlaybackDevice(deviceId: string): number

  startMicDeviceTest(intervalMs?: number): number
  stopMicDeviceTest(): number
  startPlaybackDeviceTest(soundUrl: string): number
  stopPlaybackDeviceTest(): number
  /** 0 to 100. */
  getAudioRecordingVolume(): number
  adjustRecordingVolume(volume: number): number
  /** Of the microphone's sound. On at first. */
  isNoiseReductionEnabled(): boolean
  enableNoiseReduction(enable: boolean): number
  enableAudioVolumeIndication(intervalMs: number, enable: boolean): number

  getScreenDisplaysInfo(answer: (success: boolean, displays: CaptureRecord[]) => void): void
  getScreenWindowsInfo(answer: (success: boolean, windows: CaptureRecord[]) => void): void
  /** Takes a display's or a window's capture id. */
  startScreenCaptureByDisplayId(channel: string, captureId: Id): number
  stopScreenCapture(channel: string): number
  /** Only the client's own windows can be left out. An empty list clears the exclusion. */
  setScreenCaptureExcludingWindowsById(windowIds: number[]): number
  /** The computer's own sound. */
  enableAudioInternalRecording(): number
  disableAudioInternalRecording(): number
  pullVirtualSoundCardInfo(): void
  installVirtualSoundCard(prompt: string, iconUrl: string, scriptPath: string, driverPath: string): number

  /** `x` and `y` are fractions of the free range, `scale` of the picture's own size. Returns an id from 1. */
  addWatermark(picture: Uint8Array, x: number, y: number, scale: number): number
  removeWatermark(watermarkId: number): number
  updateWatermarkPosition(watermarkId: number, x: number, y: number): number
  setFixResouceLevel(levels: readonly LiveResource[]): number

  setMixPushConfig(channels: string[], config: MixPushConfig): number
  setVideoEncoderConfiguration(channel: string, config: EncoderConfig): number
  /** Replaces a running push. */
  startPush(channel: string, pushUrl: string, appToken: string): number
  stopPush(channel: string): number
  /** The picture takes the place of the screen capture. */
  startPushImage(channel: string, picture: Uint8Array): number
  stopPushImage(channel: string): number

  startNetworkProbeTest(): number
  stopNetworkProbeTest(): number
  enableRenderingVideoToShm(): number
  disableRenderingVideoToShm(): number
}

export interface LogConfig {
  file_path?: string
  file_size: number
  level: number
}

export interface EngineCreation {
  appId: string
  appVersion: string
  userId?: string
  deviceId: null
  logConfig: LogConfig
}
