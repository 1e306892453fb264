/** The live engine's constants and records. */

type ValueOf<T> = T[keyof T]

export const LogLevel = { KLevelInfo: 1 } as const

export const RenderMode = { kScaleToFit: 0, kScaleToFitWithCropping: 1 } as const
export type RenderMode = ValueOf<typeof RenderMode>

/** Only the camera's own preview is ever mirrored: a mirrored screen could not be read. */
export const MirrorMode = { kVideoMirrorModeAuto: 0, kVideoMirrorModeEnabled: 1 } as const
export type MirrorMode = ValueOf<typeof MirrorMode>

export const PreviewType = { kPreviewTypeCameraOnly: 1, kPreviewTypeMixedVideo: 2 } as const
export type PreviewType = ValueOf<typeof PreviewType>

export const ChannelProfile = { kChannelProfileLive: 1 } as const

export const PushStreamState = { RUNNING: 1, RECOVERING: 2, FAILED: 3 } as const
export type PushStreamState = ValueOf<typeof PushStreamState>

export const PushStreamError = {
  OK: 0,
  FAILED: 1,
  AUDIO_PUBLICATION: 2,
  VIDEO_PUBLICATION: 3,
  NET_CONNECT: 4,
  BAD_NAME: 5,
} as const
export type PushStreamError = ValueOf<typeof PushStreamError>

/** The code of the engine's "error" event for a camera that gives no picture. The engine no longer tries it then. */
export const cameraError = 1
/** The same for the screen. */
export const screenError = 3
/** The user or the system has refused to let it be captured. */
export const screenRefused = 8

export const ResourceType = { kWatermarkType: 1, kContentType: 2, kCameraType: 3 } as const
export type ResourceType = ValueOf<typeof ResourceType>

export const MediaDeviceType = {
  kMediaDeviceTypeAudioRecording: 1,
  kMediaDeviceTypeAudioPlayback: 2,
  kMediaDeviceTypeVideoCapture: 3,
} as const
export type MediaDeviceType = ValueOf<typeof MediaDeviceType>

export const MediaDeviceState = {
  kMediaDeviceStatePlugged: 1,
  kMediaDeviceStateUnplugged: 2,
  kMediaDeviceStateAudioDefaultInputDeviceChanged: 3,
  kMediaDeviceStateAudioDefaultOutputDeviceChanged: 4,
} as const
export type MediaDeviceState = ValueOf<typeof MediaDeviceState>

export interface PushState {
  errCode: PushStreamError
  state: PushStreamState
}

export interface PushStats {
  /** Seconds since the push started. */
  duration: number
  tx_kbitrate: number
  tx_frame_rate: number
  /** These four in per cent. */
  cpu_total_usage: number
  cpu_app_usage: number
  memory_total_usage: number
  memory_app_usage: number
}

export interface Dimensions {
  width: number
  height: number
}

export interface EngineDevice {
  device_id: string
  device_name: string
  device_state: MediaDeviceState
}

/** A display or a window that can be captured. */
export interface CaptureRecord {
  capture_id: string
  /** Only a screen has one. */
  display_id?: string
  window_name: string
  app_name: string
  app_pid?: number
  /** A PNG picture. */
  thumbnail_data: Uint8Array
}

/** Where a source is drawn, in pixels of the output. */
export interface MixRegion {
  is_screen_sharing: boolean
  is_muted: boolean
  layout_x: number
  layout_y: number
  layout_w: number
  layout_h: number
}

export interface MixPushConfig extends Dimensions {
  transcoding_users: MixRegion[]
  background_color: readonly [number, number, number]
}

export interface EncoderConfig {
  dimensions: Dimensions
  framerate: number
  min_framerate: number
  /** These two in kbit/s. */
  bitrate: number
  min_bitrate: number
  profile: ValueOf<typeof ChannelProfile>
  mirror_mode: MirrorMode
  use_hardware_encoder: boolean
}
