// What the client needs of the TRTC engine. To use the vendor's SDK, implement `TrtcEngine` on it and create
// that in `trtc-engine.ts`.

import type { DeviceEntry } from '@/renderer/common/capture/capture'

export type { DeviceEntry }

export const TRTCVideoStreamTypeBig = 'big'
export const TRTCVideoStreamTypeSmall = 'small'
/** The shared screen. */
export const TRTCVideoStreamTypeSub = 'sub'
export type StreamType = 'big' | 'small' | 'sub'

/** The picture covers its element. */
export const TRTCVideoFillMode_Fill = 'fill'
/** The whole picture is visible. */
export const TRTCVideoFillMode_Fit = 'fit'
export type FillMode = 'fill' | 'fit'

export const TRTCVideoRotation0 = 0

export interface TRTCRenderParams {
  rotation: typeof TRTCVideoRotation0
  fillMode: FillMode
}

export interface CaptureSource {
  sourceId: string
  sourceName: string
  /** 1 is a whole screen, anything else a window. */
  type: number
  thumbBGRA: { width: number; height: number; buffer: Uint8Array }
}

export interface RoomParams {
  /** `channel`, `appId` and `token` of the meeting configuration. */
  roomId: string
  appId: string
  token: string
  userId: string
  name?: string
  avatar?: string
}

/** Error codes of `onError`. Each has a text, `meeting.<code>`. */
export const EngineError = {
  enterRoom: -3301,
  camera: -1301,
  cameraDenied: -1314,
  cameraBusy: -1316,
  microphone: -1302,
  microphoneDenied: -1317,
  microphoneBusy: -1319,
  speaker: -1321,
  screen: -1308,
} as const
export type EngineErrorCode = (typeof EngineError)[keyof typeof EngineError]

export interface EngineEvents {
  onDeviceChange: []
  /** 0 to 100. */
  onTestSpeakerVolume: [volume: number]
  onTestMicVolume: [volume: number]
  onError: [code: EngineErrorCode, message: string]

  /** Also after every reconnect. The owner then switches microphone, camera and share on again. */
  onEnterRoom: []
  /** `kicked`: the server ended the session, as when the same user joins elsewhere. */
  onExitRoom: [reason: 'left' | 'kicked' | 'failed']
  onUserJoined: [userId: string, profile: { name: string; avatar?: string }]
  onUserLeft: [userId: string]
  onUserAudioAvailable: [userId: string, available: boolean]
  onUserVideoAvailable: [userId: string, available: boolean]
  onUserScreenAvailable: [userId: string, available: boolean]
  /** Includes the local user. The volume is 0 when the user stops speaking. */
  onActiveSpeaker: [userId: string, volume: number]
  /** A running capture ended by itself: the device was unplugged, the shared window closed, or the server shut it. */
  onCaptureLost: [kind: 'audio' | 'video' | 'screen']
}

export interface TrtcEngine {
  on<Name extends keyof EngineEvents>(name: Name, listener: (...args: EngineEvents[Name]) => void): void
  off<Name extends keyof EngineEvents>(name: Name, listener: (...args: EngineEvents[Name]) => void): void

  getMicDevicesList(): Promise<DeviceEntry[]>
  getSpeakerDevicesList(): Promise<DeviceEntry[]>
  getCameraDevicesList(): Promise<DeviceEntry[]>
  getCurrentMicDevice(): Promise<DeviceEntry | undefined>
  getCurrentSpeakerDevice(): Promise<DeviceEntry | undefined>
  getCurrentCameraDevice(): Promise<DeviceEntry | undefined>
  /** Running tests, previews and the meeting move to the device. */
  setCurrentMicDevice(deviceId: string): void
  setCurrentSpeakerDevice(deviceId: string): void
  setCurrentCameraDevice(deviceId: string): void
  /** 0 to 100. */
  setCurrentSpeakerVolume(volume: number): void
  setCurrentMicDeviceVolume(volume: number): void

  startSpeakerDeviceTest(soundUrl: string): void
  stopSpeakerDeviceTest(): void
  startMicDeviceTest(intervalMs: number): void
  stopMicDeviceTest(): void
  startCameraDeviceTest(view: HTMLElement): void
  stopCameraDeviceTest(): void

  /**
   * A view gets a layer as its first child, with a canvas in it. It shows its stream whenever that is sent, and
   * ends when its element leaves the document. Video without a view is not received.
   */
  startLocalPreview(view: HTMLElement): void
  setLocalRenderParams(params: TRTCRenderParams): void
  setLocalViewFillMode(fillMode: FillMode): void
  /** Replaces what the element showed. A stream may have several views. */
  startRemoteView(userId: string, view: HTMLElement, streamType: StreamType): void
  setRemoteRenderParams(userId: string, streamType: StreamType, params: TRTCRenderParams): void
  /** Stops the views that were started with this stream type. */
  stopRemoteView(userId: string, streamType: StreamType): void

  getScreenCaptureSources(
    thumbWidth: number,
    thumbHeight: number,
    iconWidth: number,
    iconHeight: number,
  ): Promise<CaptureSource[]>
  /** Mixes the computer's sound into the microphone's. */
  startSystemAudioLoopback(): void
  stopSystemAudioLoopback(): void

  /** In the room, the engine plays every member's voice by itself. */
  enterRoom(params: RoomParams): void
  exitRoom(): void
  /** Also applies to those who join later. */
  muteAllRemoteAudio(mute: boolean): void
  /**
   * Each of these three is carried out in the order of its calls. They resolve with false, besides `onError`, if the
   * capture could not be started.
   */
  setMicrophone(on: boolean): Promise<boolean>
  setCamera(on: boolean): Promise<boolean>
  /** Replaces a running share; null ends it, and the computer's sound with it. */
  setScreenShare(sourceId: string | null): Promise<boolean>

  /** Has the vendor's cloud relay the room to an RTMP address. Our engine has no such cloud. */
  startPublishCDNStream?(url: string): void
  stopPublishCDNStream?(): void

  /** Leaves the room and frees every device. No event follows. */
  destroy(): void
}
