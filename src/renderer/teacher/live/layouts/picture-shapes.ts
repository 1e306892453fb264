// The pictures of the current layout. Loading one takes time, during which the teacher may edit or switch the
// layout, so every step reads the layout again after it has waited.
import { ShapeTypes, VideoShapeType } from '@/shared/constants'
import type { Dimensions } from '@/shared/live-engine'
import type { LiveLayout, LiveShape } from '@/shared/records/live'
import { useStore } from '@/store'
import { changeShapes, isPicture, withoutWatermarkIds } from './layout-rules'
import { latestAddress, markUploaded } from './local-pictures'
import { addWatermark, Level, outputDimensions, removeWatermarks } from './output-layers'
import { deleteStoredPicture, loadPicture, renamePicture } from './picture-cache'
import { fitPicture, watermarkGeometry } from './picture-geometry'
import { currentLayout, updateLocalSlide } from './stored-layouts'

const commit = (layout: LiveLayout) => useStore().dispatch('live/setCurrSlide', layout)

const findPicture = (matches: (shape: LiveShape) => boolean) =>
  currentLayout()?.shapes.find(shape => isPicture(shape) && matches(shape))

function removeWatermarkOf({ watermarkId }: LiveShape): void {
  removeWatermarks(({ level, id }) => level === Level.picture && id === watermarkId)
}

/** Lays one picture over the output, in place of its earlier watermark. */
export async function updateVideoWatermark(shapeId: string): Promise<void> {
  const src = findPicture(({ id }) => id === shapeId)?.src
  if (!src) return
  const { bytes } = await loadPicture(src)
  const shape = findPicture(({ id }) => id === shapeId)
  if (!shape?.src || latestAddress(shape.src) !== latestAddress(src)) return
  const geometry = watermarkGeometry(shape, outputDimensions().width)
  if (!geometry) return
  removeWatermarkOf(shape)
  const watermarkId = addWatermark(bytes, geometry, Level.picture)
  if (watermarkId) useStore().dispatch('live/updateShape', { id: shapeId, props: { watermarkId } })
}

/** Lays the layout's pictures in their order. One that can't be loaded does not hold back the others. */
export async function initVideoWatermark(layout: LiveLayout, includeLogo = false): Promise<void> {
  for (const shape of layout.shapes.filter(isPicture)) {
    if (shape.isLogo && !includeLogo) continue
    if (!watermarkGeometry(shape, outputDimensions().width)) return
    await updateVideoWatermark(shape.id).catch(error => console.error('initVideoWatermark:', error))
  }
}

/** Takes every picture off the output, the logo and the background included. */
export function clearWatermark(layout = currentLayout()): void {
  removeWatermarks(() => true)
  const current = currentLayout()
  if (current && current.name === layout?.name) commit(withoutWatermarkIds(current))
}

async function appendPicture(
  layout: LiveLayout,
  src: string,
  size: Dimensions,
  fields: Partial<LiveShape> = {},
) {
  const shape: LiveShape = {
    id: crypto.randomUUID(),
    type: ShapeTypes.IMAGE,
    use: VideoShapeType.IMAGE,
    src,
    watermarkId: 0,
    enable: true,
    delete: false,
    top: 0,
    left: 0,
    zOrder: layout.shapes.length + 1,
    fill: 'transparent',
    ...size,
    ...fields,
  }
  commit({ ...layout, shapes: [...layout.shapes, shape] })
  await updateVideoWatermark(shape.id)
}

export async function addImage(address: string): Promise<void> {
  const { width, height } = await loadPicture(address)
  const layout = currentLayout()
  if (layout) await appendPicture(layout, latestAddress(address), fitPicture({ width, height }, layout))
}

/** Adds the logo that the service prescribes for this live. */
export async function setInnerWatermark(fallback?: LiveLayout | null): Promise<void> {
  const logo = useStore().state.live.liveParams.watermark?.imageWatermark
  if (!logo?.url) return
  const { width, height } = await loadPicture(logo.url)
  const layout = currentLayout() ?? fallback
  if (!useStore().state.live.liveParams.watermark) return // the live was closed meanwhile
  if (!layout?.shapes.length || layout.shapes.some(shape => shape.src === logo.url)) return
  const fields = { isLogo: true, top: logo.offset_y, left: logo.offset_x }
  await appendPicture(layout, logo.url, fitPicture({ width, height }, logo), fields)
}

/** A local picture got its uploaded address. Its layout may no longer be the current one. */
export function updateImageUrl(oldAddress: string, newAddress: string): void {
  const { state, dispatch } = useStore()
  markUploaded(oldAddress, newAddress)
  renamePicture(oldAddress, newAddress)
  const renamed = (layout: LiveLayout) =>
    changeShapes(
      layout,
      shape => shape.src === oldAddress,
      () => ({ src: newAddress }),
    )

  const current = currentLayout()
  const slides = state.live.slides.map(layout => {
    const changed = renamed(layout)
    if (changed !== layout && layout.name !== current?.name) void updateLocalSlide(layout.name, changed)
    return changed
  })
  dispatch('live/setSlides', slides)
  if (current) commit(renamed(current))
}

/** The teacher replaced a picture. */
export async function updateImage(oldAddress: string, newAddress: string): Promise<void> {
  const { width, height } = await loadPicture(newAddress)
  const layout = currentLayout()
  const shape = findPicture(({ src }) => src === latestAddress(oldAddress))
  if (!layout || !shape) return
  const size = fitPicture({ width, height }, layout)
  const props = {
    ...size,
    src: latestAddress(newAddress),
    // A larger picture must not reach beyond the canvas.
    left: Math.min(shape.left, layout.width - size.width),
    top: Math.min(shape.top, layout.height - size.height),
  }
  useStore().dispatch('live/updateShape', { id: shape.id, props })
  await updateVideoWatermark(shape.id)
}

export function deleteImage({ id }: Pick<LiveShape, 'id'>): void {
  const layout = currentLayout()
  const shape = layout?.shapes.find(one => one.id === id)
  if (!layout || !shape) return
  commit({ ...layout, shapes: layout.shapes.filter(one => one !== shape) })
  removeWatermarkOf(shape)
  if (shape.src) deleteStoredPicture(shape.src)
}
