// The watermarks on the engine's output, the still picture and the order of the layers. All of it belongs to the
// window's engine, which passes from the start dialog to the lesson's bar, so no view owns it.
import { rtcEngine, varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { LiveCanvasLayout, VideoDefinition } from '@/shared/constants'
import { ResourceType, type Dimensions } from '@/shared/live-engine'
import type { LiveResource } from '@/shared/records/live'
import { useStore } from '@/store'
import { ref } from 'vue'
import { getImageBlob } from './picture-cache'

export const Level = { background: 1, screen: 2, camera: 3, picture: 5 } as const

/** How long after a picture change the layer order is sent. */
const pictureChangeDelay = 300

/** A still picture is being pushed in place of the composition. */
export const isPushImage = ref(false)

let layerTimer: ReturnType<typeof setTimeout> | undefined
let stillRequest = 0
let lastEngine: unknown

/** The window's engine. A new one has no pictures yet, and gives out the same ids again. */
function engine() {
  if (rtcEngine.value !== lastEngine) {
    lastEngine = rtcEngine.value
    isPushImage.value = false
    useStore().dispatch('live/setResources', [])
  }
  return rtcEngine.value
}

const resources = () => useStore().state.live.resources ?? []

export function outputDimensions(): Dimensions {
  const { videoEncoder } = useStore().state.live.varizadaConfig
  return (VideoDefinition[videoEncoder] ?? VideoDefinition.Smooth).dimensions
}

/** Returns the watermark's id, or undefined if the engine refuses it. */
export function addWatermark(
  bytes: Uint8Array,
  { x, y, scale }: { x: number; y: number; scale: number },
  level: number,
): number | undefined {
  const id = engine()?.addWatermark(bytes, x, y, scale)
  if (id === undefined || id < (level === Level.background ? 0 : 1)) return undefined
  useStore().dispatch('live/addResource', { level, source_type: ResourceType.kWatermarkType, id })
  restartLayerTimer(pictureChangeDelay)
  return id
}

/** Takes the matching watermarks off the output. */
export function removeWatermarks(matches: (resource: LiveResource) => boolean): void {
  const rtc = engine()
  for (const { id } of resources().filter(matches)) {
    rtc?.removeWatermark(Number(id))
    removeResouceLevel(Number(id))
    restartLayerTimer(pictureChangeDelay)
  }
}

export function removeResouceLevel(watermarkId: number): void {
  const rest = resources().filter(({ id }) => id !== watermarkId)
  useStore().dispatch('live/setResources', rest)
}

/** A burst of changes sends one layer order, at its end. */
export function restartLayerTimer(milliseconds: number): void {
  clearTimeout(layerTimer)
  layerTimer = setTimeout(updateResouceLevel, milliseconds)
}

export function updateResouceLevel(): void {
  const rtc = engine()
  const { currSlide, varizadaConfig } = useStore().state.live
  const { screen, camera } = varizadaConfig
  // In the first layout the camera is part of the captured desktop.
  const isCameraOnScreen = currSlide?.name === LiveCanvasLayout.USER_OVERLAY && screen.enable
  const levels = resources().map(resource => ({ ...resource }))
  if (isPushImage.value || screen.enable)
    levels.push({ level: Level.screen, source_type: ResourceType.kContentType, id: 0 })
  if (!isPushImage.value && camera.enable && !isCameraOnScreen)
    levels.push({ level: Level.camera, source_type: ResourceType.kCameraType, id: 0 })
  if (levels.length >= 2) rtc?.setFixResouceLevel(levels)
}

/** Pushes a still picture in place of the composition. */
export async function pushImage(address: string): Promise<void> {
  const request = ++stillRequest
  const bytes = await getImageBlob(address)
  const { currSlide } = useStore().state.live
  if (request !== stillRequest || !currSlide) return // a source came back on during the download
  stopPushImage()
  if (!varizadaLive.value) return
  varizadaLive.value.setPushImageConfig(currSlide, outputDimensions())
  varizadaLive.value.startPushImage(bytes)
  isPushImage.value = true
}

/** Ends the still picture, also one that is still being downloaded. */
export function stopPushImage(): void {
  stillRequest++
  if (engine() && isPushImage.value) varizadaLive.value?.stopPushImage()
  isPushImage.value = false
}
