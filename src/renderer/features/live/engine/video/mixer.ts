/*
 * Builds each frame in one reused canvas: the background colour first, then one layer for each
 * region of the config and for each decoded watermark, sorted by level. Regions are in the
 * config's coordinates and are scaled by output width over config width, so an encoder of another
 * size rescales the layout. The setters only store their values, which take effect at the next
 * `mix`.
 */
import { ResourceType, type Dimensions, type MixPushConfig, type MixRegion } from '@/shared/live-engine'
import type { LiveResource } from '@/shared/records/live'
import { cropped, fitted, regionBox, watermarkBox, type Box, type Placement } from './mix-geometry'
import { StillPicture } from './still-picture'
import { createSurface, resize } from './surface'

export interface MixSources {
  screen?: OffscreenCanvas
  camera?: OffscreenCanvas
}

interface Layer {
  level: number
  draw: () => void
}

const defaultSize = { width: 960, height: 540 }
const defaultLevels = { background: 1, screen: 2, camera: 3, watermark: 5 }

/** Composes the output frame from the sources, the watermarks and the background colour. */
export class Mixer {
  private readonly context = createSurface(defaultSize)
  private readonly watermarks = new Map<number, Placement & { picture: StillPicture }>()
  private config?: MixPushConfig
  private encoderSize?: Dimensions
  private levels: readonly LiveResource[] = []
  private still?: StillPicture
  private lastWatermarkId = 0

  constructor(private readonly onBadPicture: (error: unknown) => void) {}

  get size(): Dimensions {
    // The encoder's size wins over the config's, and the default serves until either is known.
    const { width, height } = this.encoderSize ?? this.config ?? defaultSize
    return { width: Math.round(width), height: Math.round(height) }
  }

  setConfig(config: MixPushConfig): void {
    this.config = config
  }

  setEncoderSize(size: Dimensions): void {
    this.encoderSize = size
  }

  setLevels(levels: readonly LiveResource[]): void {
    this.levels = levels.map(level => ({ ...level }))
  }

  /** How many pixels wide a source is drawn; 0 if it has no region. */
  widthOf(source: keyof MixSources): number {
    const regions = this.regions().filter(region => region.is_screen_sharing === (source === 'screen'))
    // The 0 covers an empty list, for which `Math.max` would give -Infinity.
    return Math.max(0, ...regions.map(region => this.boxOf(region).width))
  }

  setStill(bytes?: Uint8Array): void {
    // The old picture is closed before its reference goes. One that is still decoding closes its
    // bitmap on arrival.
    this.still?.close()
    this.still = bytes && new StillPicture(bytes, this.onBadPicture)
  }

  addWatermark(bytes: Uint8Array, x: number, y: number, scale: number): number {
    const picture = new StillPicture(bytes, this.onBadPicture)
    // Ids start at 1 and are not used again, so an old id cannot move or remove a newer watermark.
    this.watermarks.set(++this.lastWatermarkId, { picture, x, y, scale })
    return this.lastWatermarkId
  }

  moveWatermark(id: number, x: number, y: number): boolean {
    const watermark = this.watermarks.get(id)
    // Changed in place, so picture and scale stay. The numbers are fractions of the free space:
    // 0.5 puts a watermark drawn 160 wide at 400 in an output of 960.
    if (watermark) Object.assign(watermark, { x, y })
    return watermark !== undefined
  }

  removeWatermark(id: number): boolean {
    this.watermarks.get(id)?.picture.close()
    return this.watermarks.delete(id)
  }

  mix(sources: MixSources): OffscreenCanvas {
    const { context, size } = this
    resize(context.canvas, size)
    context.fillStyle = `rgb(${(this.config?.background_color ?? [0, 0, 0]).join(' ')})`
    // `resize` leaves a canvas of the right size untouched, so this fill is what removes the
    // previous frame.
    context.fillRect(0, 0, size.width, size.height)
    const layers = [...this.sourceLayers(sources), ...this.watermarkLayers()]
    // The sort is stable: at equal levels a watermark lies above the sources, and a later
    // watermark above an earlier one.
    for (const { draw } of layers.sort((one, other) => one.level - other.level)) draw()
    // The same canvas each time, so the next `mix` overwrites what the caller got.
    return context.canvas
  }

  close(): void {
    this.setStill(undefined)
    for (const id of this.watermarks.keys()) this.removeWatermark(id)
  }

  /**
   * Empty without a config. `boxOf` relies on that: it is called only for regions from here, so
   * its `config!` holds.
   */
  private regions = () => this.config?.transcoding_users.filter(each => each.layout_w && each.layout_h) ?? []
  private boxOf = (region: MixRegion) => regionBox(region, this.size.width / this.config!.width)

  private levelOf(type: ResourceType, id: number): number | undefined {
    return this.levels.find(entry => entry.source_type === type && Number(entry.id) === id)?.level
  }

  private sourceLayers({ screen, camera }: MixSources): Layer[] {
    return this.regions().map(region => {
      const box = this.boxOf(region)
      return region.is_screen_sharing
        ? {
            level: this.levelOf(ResourceType.kContentType, 0) ?? defaultLevels.screen,
            draw: () => this.drawContent(screen, box),
          }
        : {
            level: this.levelOf(ResourceType.kCameraType, 0) ?? defaultLevels.camera,
            draw: () => this.drawCamera(camera, box),
          }
    })
  }

  private watermarkLayers(): Layer[] {
    const { size } = this
    return [...this.watermarks].flatMap(([id, { picture, ...placement }]) => {
      // A picture that is still decoding or could not be decoded has no size, and the frame is
      // mixed without it.
      if (!picture.size) return []
      const box = watermarkBox(picture.size, placement, size)
      // The levels follow a moment after the picture. Until then a new background must not cover the lesson.
      const looksLikeBackground = box.y === 0 && box.width >= size.width
      const guess = looksLikeBackground ? defaultLevels.background : defaultLevels.watermark
      const draw = () => this.context.drawImage(picture.scaledTo(box), box.x, box.y)
      return { level: this.levelOf(ResourceType.kWatermarkType, id) ?? guess, draw }
    })
  }

  /** All of a screen is shown. */
  private drawContent(screen: OffscreenCanvas | undefined, region: Box): void {
    // A still replaces the screen even before it is decoded; until then nothing is drawn in the
    // region.
    const size = this.still ? this.still.size : screen
    if (!size) return
    const box = fitted(size, region)
    this.context.drawImage(this.still?.scaledTo(box) ?? screen!, box.x, box.y, box.width, box.height)
  }

  /** A camera fills its region. */
  private drawCamera(camera: OffscreenCanvas | undefined, box: Box): void {
    if (!camera) return
    // A camera of 640×480 in a box of 320×180 gives the part 640×360 at y 60, so 60 rows are cut
    // off above and below.
    const part = cropped(camera, box)
    this.context.drawImage(
      camera,
      part.x,
      part.y,
      part.width,
      part.height,
      box.x,
      box.y,
      box.width,
      box.height,
    )
  }
}
