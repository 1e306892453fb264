/*
 * Draws the SVG pictures that the templates refer to: a backdrop and a logo for each design, and a
 * preview for each slide. The result is a list of pairs of address and content, built once when
 * the module loads. A preview lays the slide's shapes over the backdrop in their order, so a later
 * shape covers an earlier one.
 */
import type { DirectorShape, DirectorSlide } from '@/shared/records/director'
import { designs, type Design } from './templates'

const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" ` +
  `font-family="PingFang SC, Microsoft YaHei, Noto Sans CJK SC, sans-serif">${content}</svg>`

const logo = (colour: string) =>
  `<g fill="${colour}"><circle cx="24" cy="35" r="18" fill="none" stroke="${colour}" stroke-width="5"/>` +
  '<path d="M19 26l14 9-14 9z"/>' +
  '<text x="56" y="49" font-size="40" font-weight="700" textLength="160" lengthAdjust="spacingAndGlyphs">Lumora</text></g>'

/** What a frame is for, about its centre. */
const symbols = {
  user: '<circle cy="-34" r="32"/><path d="M-62 66a62 56 0 0 1 124 0z"/>',
  share:
    '<rect x="-90" y="-66" width="180" height="112" rx="12"/><rect x="-46" y="58" width="92" height="12" rx="6"/>',
}

function drawText({ left, top, width, content = '', defaultColor }: DirectorShape): string {
  // `content` needs `font-size: ` followed by digits, or NaN ends up in the attributes.
  const size = Number(/font-size: (\d+)/.exec(content)?.[1])
  const place = content.includes('text-align: center')
    ? `x="${left + width / 2}" text-anchor="middle"`
    : `x="${left}"`
  const look = `font-size="${size}" font-weight="${content.includes('bold') ? 700 : 400}" fill="${defaultColor}"`
  // SVG places text by its baseline, so the top moves down by 1.08 times the size: size 50 at top
  // 100 gives 154.
  return `<text ${place} y="${top + size * 1.08}" ${look}>${content.replace(/<[^>]*>/g, '')}</text>`
}

function drawBox({ left, top, width, height, fill, outline, radius, use, text }: DirectorShape): string {
  const line = outline ? `stroke="${outline.color}" stroke-width="${outline.width}"` : ''
  const box = `<rect x="${left}" y="${top}" width="${width}" height="${height}" rx="${radius?.[0] ?? 0}" fill="${fill}" ${line}/>`
  // The symbols are drawn about the origin, so the group moves to the middle of the box.
  const centre = `translate(${left + width / 2} ${top + height / 2})`
  return use
    ? `${box}<g transform="${centre}" fill="${text?.defaultColor}" opacity=".25">${symbols[use]}</g>`
    : box
}

function preview({ backdrop, logoColour }: Design, { shapes }: DirectorSlide): string {
  const drawn = shapes.map(shape => {
    // An image shape is drawn as the logo, whatever its `src`.
    if (shape.type === 'image')
      return `<g transform="translate(${shape.left} ${shape.top})">${logo(logoColour)}</g>`
    return shape.type === 'text' ? drawText(shape) : drawBox(shape)
  })
  return svg(1920, 1080, backdrop + drawn.join(''))
}

/** Every picture that a template names. */
export const templateFiles = designs.flatMap((design): [address: string, content: string][] => {
  const { slides } = design.template
  // The first slide speaks for the whole design. It needs a background and a shape with a `src`,
  // or loading the module throws.
  const { background, shapes } = slides[0]!
  return [
    [background!.image!, svg(1920, 1080, design.backdrop)],
    [shapes.find(({ src }) => src)!.src!, svg(220, 69, logo(design.logoColour))],
    ...slides.map((slide): [string, string] => [slide.preview!, preview(design, slide)]),
  ]
})
