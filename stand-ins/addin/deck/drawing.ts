/** The SVG pieces from which the slides are drawn, in slide units. */
import type { Box } from '@/shared/records/problem'

/**
 * Must agree with the `viewBox` in `picture`. The SVG's own size is twice this, 1920 by 1080.
 */
export const slideSize = { width: 960, height: 540 }
/** The footer's. */
export const masterFontSize = 13
export const colors = {
  paper: '#fbf8f1',
  ink: '#12355b',
  soft: '#62748a',
  line: '#d9dfe6',
  accent: '#ffb703',
  blue: '#2a7de1',
}

/**
 * What is left out becomes size 26, ink, normal weight, and a text that starts at `x`.
 */
interface TextStyle {
  size?: number
  color?: string
  bold?: boolean
  centred?: boolean
}

/**
 * The content goes in as markup, so plain text has to pass through `escapeText` first.
 * `textElements` reads these elements back with a pattern that relies on the order of the
 * attributes. Change both together.
 */
export const text = (x: number, y: number, content: string, style: TextStyle = {}) =>
  `<text x="${x}" y="${y}" font-size="${style.size ?? 26}" fill="${style.color ?? colors.ink}" ` +
  `font-weight="${style.bold ? 700 : 400}" text-anchor="${style.centred ? 'middle' : 'start'}">${content}</text>`

export interface DrawnText {
  x: number
  y: number
  size: number
  bold: boolean
  centred: boolean
  /** With its markup escaped. */
  content: string
}

/** The texts of a picture, in the order in which they were drawn. */
export const textElements = (svg: string): DrawnText[] =>
  [
    ...svg.matchAll(
      /<text x="(.+?)" y="(.+?)" font-size="(.+?)".+?weight="(.+?)".+?anchor="(.+?)">(.*?)<\/text>/g,
    ),
  ].map(([, x, y, size, weight, anchor, content = '']) => ({
    ...{ x: Number(x), y: Number(y), size: Number(size), content },
    bold: weight === '700',
    centred: anchor === 'middle',
  }))

/**
 * `plainText` goes through this table backwards, so `&` has to stay first and is restored last.
 * That way `&amp;lt;` becomes `&lt;` and not `<`.
 */
const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/**
 * Replaces in one pass, so the `&` of a new entity isn't escaped again.
 */
export const escapeText = (text: string) => text.replace(/[&<>]/g, sign => entities[sign]!)

/** Removes markup. */
export const plainText = (markup: string) =>
  Object.entries(entities).reduceRight(
    (text, [sign, entity]) => text.replaceAll(entity, sign),
    markup.replace(/<[^>]*>/g, ''),
  )

export const rect = ({ left, top, width, height }: Box, fill: string, radius = 0) =>
  `<rect x="${left}" y="${top}" width="${width}" height="${height}" rx="${radius}" fill="${fill}"/>`

export const stroke = (path: string, color: string, width = 3) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linejoin="round"/>`

/** A cosine curve that fills the box, and dies away with `damping`. */
export function wave({ left, top, width, height }: Box, periods: number, color: string, damping = 0): string {
  // 201 points make 200 equal pieces, so the curve reaches both edges of the box.
  const points = Array.from({ length: 201 }, (_, n) => {
    // Starts at 1 and stays between -1 and 1. With a damping of 2.5 the swing at the right edge is
    // down to about 8%.
    const swing = Math.cos((2 * Math.PI * periods * n) / 200) * Math.exp((-damping * n) / 200)
    // SVG counts downwards, so a swing of 1 is the top of the box and -1 the bottom. With top 370
    // and height 120 these are 370 and 490.
    return `${(left + (width * n) / 200).toFixed(1)} ${(top + (height * (1 - swing)) / 2).toFixed(1)}`
  })
  return stroke(`M${points.join('L')}`, color, 4)
}

/** A wall, a spring of this length and a block, standing on a floor at `y`. */
export function oscillator(x: number, y: number, length: number): string {
  // The 12 points lie at thirteenths of the length, so the coils spread as the spring grows. They
  // alternate between 52 and 20 above the floor, evenly around the spring's axis at 36.
  const coils = Array.from(
    { length: 12 },
    (_, n) => `L${x + (length * (n + 1)) / 13} ${y - (n % 2 ? 20 : 52)}`,
  )
  // The block starts where the spring ends. Its lower edge is at `y - 2`, the upper edge of the
  // floor's line, which is 4 wide.
  return (
    stroke(`M${x} ${y - 110}V${y}H${x + 340}`, colors.ink, 4) +
    stroke(`M${x} ${y - 36}${coils.join('')}L${x + length} ${y - 36}`, colors.blue) +
    rect({ left: x + length, top: y - 72, width: 72, height: 70 }, colors.accent, 8)
  )
}

export const bullets = (top: number, lines: string[]) =>
  lines
    .map((line, n) => {
      // Lines are 64 apart: from 220 the next two are at 284 and 348. `y` is the text's baseline,
      // so the dot sits 9 higher, beside the middle of the letters.
      const y = top + n * 64
      return `<circle cx="72" cy="${y - 9}" r="6" fill="${colors.accent}"/>${text(92, y, line)}`
    })
    .join('')

/**
 * The background comes first and so lies under the content.
 */
export const picture = (background: string, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="1920" height="1080" viewBox="0 0 960 540" ` +
  `font-family="'Noto Sans CJK SC','Microsoft YaHei','PingFang SC',sans-serif">` +
  `${rect({ left: 0, top: 0, ...slideSize }, background)}${content}</svg>`

/** An ordinary slide, with its heading in two languages. */
export const page = (heading: string, english: string, content: string) =>
  picture(
    colors.paper,
    rect({ left: 0, top: 44, width: 12, height: 58 }, colors.accent) +
      text(60, 74, heading, { size: 34, bold: true }) +
      text(60, 100, english, { size: 16, color: colors.soft }) +
      text(60, 516, '大学物理 · 简谐运动', { size: masterFontSize, color: colors.soft }) +
      content,
  )
