import type { VideoShapeType } from '../constants'
import type { Id } from './id'

/** One arrangement of screen, camera and pictures on the canvas of a live broadcast. */
export interface LiveLayout {
  id: number
  title: string
  name: 'layout1' | 'layout2' | 'layout3'
  /** Position among the layouts, from 1. */
  index: number
  /** Has been fitted to the teacher's display, which happens once. */
  hasChange: boolean
  width: number
  height: number
  shapes: LiveShape[]
  background?: LiveBackground
}

/** In units of the 1920 x 1080 canvas. */
export interface LiveRect {
  top: number
  left: number
  width: number
  height: number
}

export interface LiveShape extends LiveRect {
  id: string
  type: 'shape' | 'image'
  use: VideoShapeType
  enable: boolean
  delete: boolean
  /** The position to restore; a picture's natural size. */
  oTop?: number
  oLeft?: number
  oWidth?: number
  oHeight?: number
  zOrder: number
  fill?: string
  /** Pictures only. */
  src?: string
  watermarkId?: number
  isLogo?: boolean
}

export interface LiveBackground {
  type: 'color' | 'image'
  rgb?: [number, number, number]
  image?: string
  color?: string
  watermarkId?: number
}

/** A picture laid over the output, as the engine knows it. */
export interface LiveResource {
  /** 1 the background, 5 a watermark. */
  level: number
  source_type: number | string
  id: Id
}

export interface LiveDevice {
  deviceId: string
  deviceName: string
  deviceState?: number
}

export interface LiveDisplay {
  captureId: Id
  /** The shell's id of the display. */
  displayId?: string
  windowName?: string
  appName?: string
  name?: string
}

/** A picture quality on offer. */
export interface VideoPreset {
  code: 'Smooth' | 'HD' | 'UltraHD'
  name: string
  /** Its name in the language of the interface. */
  title?: string
  definition: string
  dimensions: { width: number; height: number }
  framerate: number
  min_bitrate: number
  bitrate: number
  useHardwareEncoder: boolean
}
