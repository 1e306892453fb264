import type { PlacedMap } from './mind-map-layout'

const margin = 10
/** Browsers refuse larger canvases. */
const maxPixels = 120_000_000

/** Draws the whole map, whatever part of it is visible, and returns it as a JPEG data URL. */
export async function drawMap(
  svg: SVGSVGElement,
  { x, y, width, height }: PlacedMap['bounds'],
  zoom: number,
): Promise<string> {
  // A map that was zoomed out to fit the window must still be legible on a phone.
  const scale = Math.max(zoom, 1)
  const size = [width * scale + 2 * margin, height * scale + 2 * margin] as const
  const ratio = Math.min(Math.max(window.devicePixelRatio, 2), Math.sqrt(maxPixels / (size[0] * size[1])))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(size[0] * ratio)
  canvas.height = Math.round(size[1] * ratio)

  const copy = svg.cloneNode(true) as SVGSVGElement
  copy.querySelector('.map')!.removeAttribute('transform')
  const edge = margin / scale
  copy.setAttribute('viewBox', [x - edge, y - edge, width + 2 * edge, height + 2 * edge].join(' '))
  copy.setAttribute('width', String(canvas.width))
  copy.setAttribute('height', String(canvas.height))

  const image = new Image()
  image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`
  await image.decode()
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0)
  return canvas.toDataURL('image/jpeg')
}
