/*
 * Holds what a window knows about the live it pushes, with the mutations that change it. Simple
 * fields are replaced through the `setters` table; the settings objects are merged one level deep,
 * and the adding mutations skip a device or resource that is already listed. The layout being
 * edited lives in two places, `currSlide` and `slides`, and `keepInSlides` carries a layout from
 * the first to the second. `slides` therefore has to be filled before a layout is selected or
 * edited, or the change stays in `currSlide` alone.
 */
import type { CanvasLimit, LiveStatus } from '@/shared/constants'
import type { EngineParams, LiveWatermark, PushRecord } from '@/shared/endpoints/live'
import type { Id } from '@/shared/records/id'
import type {
  LiveDevice,
  LiveDisplay,
  LiveLayout,
  LiveResource,
  LiveShape,
  VideoPreset,
} from '@/shared/records/live'
import { copy } from '../copy'
import { setters } from '../setters'

interface Source {
  /** Whether a device exists, whether it should be on, and which one is selected. */
  canEnable?: boolean
  enable: boolean
  deviceId?: string | null
}

/** A live broadcast that this window pushes. */
export interface LiveState {
  enableLive: boolean
  liveParams: LiveParams
  varizadaConfig: LiveConfig
  /** Shared memory with the camera's picture and with the mixed one. */
  cameraShmId: Id | null
  mixShmId: Id | null
  resources: LiveResource[] | null
  /** The push's record, which gets its `liveId` when the service has started the live. */
  liveInfo: (Partial<PushRecord> & { liveId?: Id | null; rtmpUrl?: string | null }) | null
  /**
   * The three layouts have separate device choices, so changing a device in one leaves the other
   * two as they were.
   */
  layoutSetting: Record<'layout1' | 'layout2' | 'layout3', LayoutDevices>
  /** Picture qualities on offer. */
  definition: VideoPreset[] | null
  displays: LiveDisplay[]
  slides: LiveLayout[]
  canvasScale: number
  viewportRatio: number
  currSlide: LiveLayout | null
  activeShapeId: string | null
  shapeLimit: CanvasLimit
  audioDevices: LiveDevice[] | null
  videoDevices: LiveDevice[] | null
  speakerDevices: LiveDevice[] | null
}

export interface LiveParams extends Partial<EngineParams> {
  /** The service's watermark. */
  watermark: LiveWatermark | null
  streamType: '' | 'video' | 'audio'
  liveStatus: LiveStatus
  break: boolean
  startTime: number | null
  networkQuality: number | string | null
  CPU: number | null
  bitrate: number | null
  frameRate: number | null
  /** Copies of the sources while a live runs. */
  microphone?: Source
  camera?: Source
  speaker?: Source
  screen?: Source & { captureId?: Id | null }
  errorCode?: string | number
  errorTitle?: string
}

export interface LiveConfig {
  microphone: Source
  speaker: Source
  camera: Source
  screen: {
    enable: boolean
    captureId: Id | null
    /** The teacher has chosen another display or a window, so the capture does not follow the lesson. */
    isChosen?: boolean
    /** That one can't be captured any more, so the screen is off until it is back. */
    isGone?: boolean
    enableSystemAudio: boolean
  }
  videoEncoder: VideoPreset['code']
  adaptation: boolean
  disablePlayback: boolean
  disableLive: boolean
  backgroundImage: string | null
  useWebGL: boolean
}

interface LayoutDevices {
  microphone: Source
  speaker: Source
  camera: Source & { delete: boolean }
  screen: { delete: boolean; enable: boolean; type: string; captureId: Id | null }
}

/**
 * A function and not a shared constant: the three layouts must not hold the same nested objects,
 * or a write to one layout's camera would show in all of them.
 */
const layoutDevices = (): LayoutDevices => ({
  microphone: { enable: true, deviceId: null },
  speaker: { enable: true, deviceId: null },
  camera: { delete: false, enable: true, deviceId: null },
  screen: { delete: false, enable: true, type: 'screen', captureId: null },
})

/**
 * Builds new nested objects and arrays on each call, so two states never share a list that a
 * mutation changes in place.
 */
export const liveState = (): LiveState => ({
  enableLive: false,
  liveParams: {
    watermark: null,
    streamType: '',
    liveStatus: -1,
    break: false,
    startTime: null,
    networkQuality: null,
    CPU: null,
    bitrate: null,
    frameRate: null,
  },
  varizadaConfig: {
    microphone: { canEnable: true, enable: true, deviceId: null },
    speaker: { canEnable: true, enable: true, deviceId: null },
    camera: { canEnable: true, enable: true, deviceId: null },
    screen: { enable: true, captureId: null, enableSystemAudio: false },
    videoEncoder: 'Smooth',
    adaptation: true,
    disablePlayback: false,
    disableLive: false,
    backgroundImage: null,
    useWebGL: true,
  },
  cameraShmId: null,
  mixShmId: null,
  resources: [],
  liveInfo: { liveId: null, rtmpUrl: null },
  layoutSetting: { layout1: layoutDevices(), layout2: layoutDevices(), layout3: layoutDevices() },
  definition: null,
  displays: [],
  slides: [],
  canvasScale: 1,
  viewportRatio: 0.5625,
  currSlide: null,
  activeShapeId: '',
  shapeLimit: 0,
  audioDevices: [],
  videoDevices: [],
  speakerDevices: [],
})

/** A layout's `index` says which of the slides it is, counted from 1. */
function keepInSlides(state: LiveState, layout: LiveLayout) {
  // An `index` of 0 or none fails the first test, and one beyond the list fails the second, so no
  // gap is created. With three slides, index 2 replaces `slides[1]`, while index 4 changes
  // nothing.
  if (layout.index && state.slides.length >= layout.index) state.slides[layout.index - 1] = layout
}

type DeviceList = 'audioDevices' | 'videoDevices' | 'speakerDevices'

/**
 * Makes the adding mutation for one of the device lists. A missing device is ignored, and a list
 * that is still null is created first.
 */
const adder = (list: DeviceList) => (state: LiveState, device?: LiveDevice | null) => {
  if (!device) return
  const devices = (state[list] ??= [])
  // The `deviceId` alone decides. A device that is already listed keeps its old entry, even if the
  // new one differs in other fields.
  if (!devices.some(other => other.deviceId === device.deviceId)) devices.push(device)
}

/**
 * Makes the removing mutation for one of the device lists. It takes the id, not the device, and
 * changes the list in place.
 */
const remover = (list: DeviceList) => (state: LiveState, deviceId?: string | null) => {
  // A null list gives undefined here, which becomes -1 just like an id that is not found. Without
  // that test, `splice(-1, 1)` would remove the last device.
  const place = state[list]?.findIndex(device => device.deviceId === deviceId) ?? -1
  if (place >= 0) state[list]?.splice(place, 1)
}

export const liveMutations = {
  ...setters<LiveState>()({
    'live/setEnableLive': 'enableLive',
    'live/setLiveInfo': 'liveInfo',
    'live/setCameraShmId': 'cameraShmId',
    'live/setMixShmId': 'mixShmId',
    'live/setDefinition': 'definition',
    'live/setDisplays': 'displays',
    'live/setSlides': 'slides',
    'live/setCanvasScale': 'canvasScale',
    'live/setViewportRatio': 'viewportRatio',
    'live/setActiveShapeId': 'activeShapeId',
    'live/setShapeLimit': 'shapeLimit',
    'live/setResources': 'resources',
    'live/setAudioDevices': 'audioDevices',
    'live/setVideoDevices': 'videoDevices',
    'live/setSpeakerDevices': 'speakerDevices',
  }),
  'live/setLiveParams'(state: LiveState, changes?: Partial<LiveParams> | null) {
    // Spreading null or undefined adds nothing, so a call without changes keeps all values.
    state.liveParams = { ...state.liveParams, ...changes }
  },
  'live/setVarizadaConfig'(state: LiveState, changes?: Partial<LiveConfig> | null) {
    // Only the top level is merged. Passing `{ camera: { enable: false } }` replaces the whole
    // camera entry and drops its `deviceId` and `canEnable`, so pass nested entries complete.
    state.varizadaConfig = { ...state.varizadaConfig, ...changes }
  },
  'live/setLayoutSetting'(state: LiveState, changes?: Partial<LiveState['layoutSetting']> | null) {
    // A layout that is given replaces the old one as a whole; layouts that are not named stay.
    state.layoutSetting = { ...state.layoutSetting, ...changes }
  },
  'live/setCurrSlide'(state: LiveState, layout?: LiveLayout | null) {
    // With no layout the selection is cleared, and `slides` keeps what it had.
    state.currSlide = layout ?? null
    if (layout) keepInSlides(state, layout)
  },
  'live/updateShape'(state: LiveState, { id, props }: { id: string; props: Partial<LiveShape> }) {
    if (!state.currSlide) return
    // Builds a new array with a new object for the matching shape. An unknown id leaves the shapes
    // with the same content.
    const shapes = state.currSlide.shapes.map(shape => (shape.id === id ? { ...shape, ...props } : shape))
    const layout = { ...state.currSlide, shapes }
    // The list receives `layout` itself and `currSlide` a copy, so that a later direct change to
    // the current slide's shapes does not reach `slides`.
    state.currSlide = copy(layout)
    keepInSlides(state, layout)
  },
  /** There is one background at a time; a watermark is not added twice. */
  'live/addResource'(state: LiveState, resource?: LiveResource | null) {
    if (!resource) return
    const resources = (state.resources ??= [])
    // Level 1 marks the background. For other levels the -1 skips the removal, so they never
    // displace anything.
    const background = resource.level === 1 ? resources.findIndex(other => other.level === 1) : -1
    // The old background goes before the duplicate check. Selecting the same one again therefore
    // removes it and appends it anew at the end.
    if (background >= 0) resources.splice(background, 1)
    // Two resources are the same only if both the source type and the id agree; equal ids of
    // different types may stand side by side.
    const isThere = resources.some(
      other => other.source_type === resource.source_type && other.id === resource.id,
    )
    if (!isThere) resources.push(resource)
  },
  'live/addAudioDevice': adder('audioDevices'),
  'live/addVideoDevice': adder('videoDevices'),
  'live/addSpeakerDevice': adder('speakerDevices'),
  'live/deleteAudioDevice': remover('audioDevices'),
  'live/deleteVideoDevice': remover('videoDevices'),
  'live/deleteSpeakerDevice': remover('speakerDevices'),
}
