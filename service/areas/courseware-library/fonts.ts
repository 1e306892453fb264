/** Small fonts of our own, for the decks' digits and bullets. */
import svg2ttf from 'svg2ttf'

const rect = (x: number, y: number, width: number, height: number) =>
  `M${x} ${y}v${height}h${width}v${-height}z`
/**
 * Each `T` mirrors the last control point, so the four curves turn about the corners of a square
 * and close a round shape of radius 200 about (350, 350).
 */
const disc = 'M150 350Q150 550 350 550T550 350T350 150T150 350z'

function font(name: string, glyphs: Record<string, string>): Buffer {
  const outlines = Object.entries(glyphs).map(
    ([sign, path]) =>
      `<glyph unicode="&#${sign.codePointAt(0)};" d="${path}" horiz-adv-x="${sign === '.' ? 220 : 620}"/>`,
  )
  const face = `<font-face font-family="${name}" units-per-em="1000" ascent="850" descent="-150"/>`
  const source = `<svg xmlns="http://www.w3.org/2000/svg"><defs><font id="${name}" horiz-adv-x="620">${face}${outlines.join('')}</font></defs></svg>`
  // A fixed creation time keeps the bytes from depending on when the font is made.
  return Buffer.from(svg2ttf(source, { ts: 0 }).buffer)
}

/** The bars of a stopwatch's digit, clockwise from the top, then the middle one. */
const segments: Record<string, string> = {
  a: rect(160, 640, 300, 80),
  b: rect(470, 380, 80, 300),
  c: rect(470, 40, 80, 300),
  d: rect(160, 0, 300, 80),
  e: rect(70, 40, 80, 300),
  f: rect(70, 380, 80, 300),
  g: rect(160, 320, 300, 80),
}
/**
 * A word's position is its digit: the second word, `bc`, lights the two right bars and becomes
 * '1'.
 */
const digits = 'abcdef bc abdeg abcdg bcfg acdfg acdefg abc abcdefg abcdfg'
  .split(' ')
  .map((bars, digit): [string, string] => [String(digit), [...bars].map(bar => segments[bar]).join('')])

/** By storage key without the extension. */
export const fonts = (): Record<string, Buffer> => ({
  'fonts/digits': font('Digits', { ...Object.fromEntries(digits), '.': rect(65, 0, 90, 90) }),
  'fonts/symbols': font('Symbols', { '·': disc, '\uf0b7': disc }),
  'fonts/bullets': font('Bullets', {
    l: disc,
    n: rect(150, 150, 400, 400),
    u: 'M100 350L350 600L600 350L350 100z',
  }),
})
