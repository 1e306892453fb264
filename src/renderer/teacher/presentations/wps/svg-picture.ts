import { cleanSvg } from '@/renderer/common/clean-html'
import { encodePicture } from '@/renderer/common/encode-picture'

/** Draws a slide that the editor hands over as SVG, without the marks that give a problem's answers away. */
export async function svgToJpeg(markup: string): Promise<Blob> {
  const svg = cleanSvg(markup)
  if (!svg) throw new Error('Not an SVG')
  const box = svg.viewBox.baseVal
  const { width, height } = box.width && box.height ? box : { width: 1280, height: 720 }
  svg.setAttribute('width', String(width))
  svg.setAttribute('height', String(height))
  const text = new XMLSerializer()
    .serializeToString(svg)
    .replaceAll('rgba(0,255,0,1)', 'rgba(128,128,128,1)')
    .replaceAll('stroke-width="3"', '')

  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}`
  await image.decode()
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  // JPEG would turn what is transparent black.
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  context.drawImage(image, 0, 0)
  return encodePicture(canvas.transferToImageBitmap(), 'image/jpeg', 1)
}
