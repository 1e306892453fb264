import { cleanSvg } from '@/renderer/common/clean-html'
import { drawSvg } from '@/renderer/common/draw-svg'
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
  return encodePicture(await drawSvg(text, width, height), 'image/jpeg', 1)
}
