import { drawSvg } from '@/renderer/common/draw-svg'
import { encodePicture } from '@/renderer/common/encode-picture'
import type { PlacedMap } from './mind-map-layout'

const margin = 10
/** A larger picture takes a phone too much memory. */
const maxPixels = 40_000_000

/** Draws the whole map, whatever part of it is visible, and returns it as a JPEG. */
export async function drawMap(
  svg: SVGSVGElement,
  { x, y, width, height }: PlacedMap['bounds'],
  zoom: number,
): Promise<Blob> {
  // A map that was zoomed out to fit the window must still be legible on a phone.
  const scale = Math.max(zoom, 1)
  const size = [width * scale + 2 * margin, height * scale + 2 * margin] as const
  const ratio = Math.min(Math.max(window.devicePixelRatio, 2), Math.sqrt(maxPixels / (size[0] * size[1])))
  const [pictureWidth, pictureHeight] = size.map(length => Math.round(length * ratio)) as [number, number]

  const copy = svg.cloneNode(true) as SVGSVGElement
  copy.querySelector('.map')!.removeAttribute('transform')
  const edge = margin / scale
  copy.setAttribute('viewBox', [x - edge, y - edge, width + 2 * edge, height + 2 * edge].join(' '))
  copy.setAttribute('width', String(pictureWidth))
  copy.setAttribute('height', String(pictureHeight))

  const picture = await drawSvg(new XMLSerializer().serializeToString(copy), pictureWidth, pictureHeight)
  return encodePicture(picture, 'image/jpeg', 0.92)
}
