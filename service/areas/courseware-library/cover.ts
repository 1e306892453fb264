/*
 * Draws a slide as an SVG picture by laying out HTML boxes inside a foreignObject. Shapes, problem
 * bodies and answer options become nested, absolutely positioned boxes, and pictures are embedded
 * as data.
 */
import type { CollectionDeck, DeckBox, DeckShape, DeckSlide } from '@/shared/records/collection'
import { fileUrl, svg } from './shapes'

const div = ({ Left, Top, Width, Height }: DeckBox, css: string, content = '') =>
  `<div style="position:absolute;left:${Left}px;top:${Top}px;width:${Width}px;height:${Height}px;${css}">${content}</div>`

/** A rough picture of the fully built slide, in place of the one that the presentation program exports. */
export function coverOf(
  { Width, Height }: CollectionDeck,
  slide: DeckSlide,
  pictures: Record<string, string>,
): string {
  // A picture can't load other files, so they are inlined.
  function background(url: string): string {
    // Removing the common file prefix leaves the key under which decks register their pictures,
    // such as decks/poem/river.svg.
    const picture = pictures[url.replace(fileUrl(''), '')]
    if (!picture) return 'background:#111'
    return `background:url(data:image/svg+xml;base64,${Buffer.from(picture).toString('base64')}) 0 0/100% 100%`
  }

  function draw(shape: DeckShape): string {
    const { URL, Fill, FontSize = 18, Orientation, Paragraphs = [], ShapeEffects = [] } = shape
    // Only the last effect counts: if it has category 3, the shape has disappeared by the time the
    // slide is fully built.
    if (ShapeEffects.at(-1)?.EffectCategory === 3) return ''
    // Absent properties yield falsy entries, filtered out below. A Transparency of 0.6 becomes an
    // alpha of 0.4.
    const css = [
      `font-size:${FontSize}px`,
      URL && background(URL),
      Fill && `background:rgb(from ${Fill.BackColor} r g b / ${1 - (Fill.Transparency ?? 0)})`,
      Orientation && 'writing-mode:vertical-rl',
    ]
    // Paragraph bounds are relative to the shape, since these boxes are nested in its box.
    const lines = Paragraphs.map(({ Bound, Lines }) => div(Bound, '', Lines.map(({ Html }) => Html).join('')))
    return div(shape, css.filter(Boolean).join(';'), lines.join(''))
  }

  const { Background, Problem, ProblemBodys = [] } = slide
  const options = (Problem?.Bullets ?? []).map(
    option => div(option, 'background:#999;border-radius:8px') + (option.Contents ?? []).map(draw).join(''),
  )
  const page = div(
    { Left: 0, Top: 0, Width, Height },
    Background?.Type === 'FillPicture' ? background(Background.Data) : `background:${Background?.Data}`,
    [...slide.Shapes, ...ProblemBodys].map(draw).join('') + options.join(''),
  )
  // The namespace is required for HTML inside SVG, and the text fragments must be well-formed XML
  // too.
  const body = `<div xmlns="http://www.w3.org/1999/xhtml" style="font:18px/1.2 sans-serif;white-space:pre">${page}</div>`
  return svg(
    Width,
    Height,
    `<style>p{margin:0}</style><foreignObject width="100%" height="100%">${body}</foreignObject>`,
  )
}
