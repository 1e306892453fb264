/** Builds a deck's records as the add-in's export would. A slide is 960 by 540 pixels. */
import { deployment } from '@/shared/deployment'
import type {
  DeckBox,
  DeckEffect,
  DeckParagraph,
  DeckProblem,
  DeckShape,
  DeckSlide,
} from '@/shared/records/collection'

export type Rect = [left: number, top: number, width: number, height: number]

/**
 * Turns the short tuple into the record's named fields, to be spread into a shape or used as a
 * Bound.
 */
export const box = ([Left, Top, Width, Height]: Rect): DeckBox => ({ Left, Top, Width, Height })
/**
 * The index counts from 0 and the file name from 1: deck 101's first cover is `decks/101/1.svg`.
 * storeCovers compares a slide's Cover with this key to tell whether to draw it, so numbered has
 * to use the same function.
 */
export const coverKey = (deckId: number, index: number) => `decks/${deckId}/${index + 1}.svg`
/**
 * No slash is put between the two, so the public base must end with one and keys must not start
 * with one.
 */
export const fileUrl = (key: string) => deployment.objectStorage.public + key

export const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`

export interface TextStyle {
  size?: number
  colour?: string
  bold?: boolean
  align?: 'left' | 'center'
  font?: string
  /** The distance between paragraphs, as a multiple of the size. */
  spacing?: number
  /** Makes the paragraphs a list. */
  list?: Pick<DeckParagraph, 'Type' | 'Style' | 'BulletHtml'>
}

/** Each text is a paragraph of one line. They are centred vertically in the box. */
export function text(
  rect: Rect,
  texts: string | string[],
  style: TextStyle = {},
  more: Partial<DeckShape> = {},
): DeckShape {
  const { size = 24, colour = '#24324a', bold, align = 'left', font, spacing = 1.7, list } = style
  const lines = [texts].flat()
  const [, , width, height] = rect
  const indent = list ? size * 1.6 : 0
  // A line is 1.2 times the size high, and paragraphs start spacing * size apart. Three lines of
  // size 22 with spacing 3 in a box 260 high take 132 + 26.4, which leaves 50.8 above and below.
  // Texts too tall for the box give a negative top and stick out equally at both ends.
  const top = (height - (lines.length - 1) * spacing * size - 1.2 * size) / 2
  const css = `color:${colour};font-weight:${bold ? 700 : 400}${font ? `;font-family:'${font}'` : ''}`
  const Paragraphs = lines.map((line, index): DeckParagraph => {
    const y = top + index * spacing * size
    const Html = `<p style="text-align:${align}"><span style="${css}">${line}</span></p>`
    // The paragraph's Bound is relative to the shape, and the line's is relative to the paragraph.
    // A numbered list has no BulletHtml and so gets no BulletBound, though its text is indented
    // all the same.
    return {
      ParagraphNumber: index + 1,
      Number: index + 1,
      Bound: box([indent, y, width - indent, 1.2 * size]),
      Lines: [{ Bound: box([0, 0, width - indent, 1.2 * size]), Html }],
      ...list,
      ...(list?.BulletHtml && { BulletBound: box([0, y, indent, 1.2 * size]) }),
    }
  })
  // `more` comes last, so a caller can replace any computed field as well as add effects or a
  // fill.
  return { ...box(rect), FontSize: size, Paragraphs, ...more }
}

export const fill = (BackColor: string, Transparency = 0) => ({
  Fill: { Visble: true, Transparency, BackColor },
})

export const outline = (BackColor: string, DashStyle = 'msoLineSolid') => ({
  Line: { Visble: true, Weight: 2, BackColor, DashStyle },
})

export const picture = (rect: Rect, key: string, more: Partial<DeckShape> = {}): DeckShape => ({
  ...box(rect),
  URL: fileUrl(key),
  ...more,
})

/**
 * The category is fixed first, which gives one builder for each kind of effect. Clicks count from
 * 1, and `more` can override the trigger or the timing.
 */
const effect =
  (EffectCategory: number) =>
  (EffectClickIndex: number, type: string, more: Partial<DeckEffect> = {}): DeckEffect => ({
    EffectType: `msoAnimEffect${type}`,
    EffectCategory,
    EffectClickIndex,
    TriggerType: 'msoAnimTriggerOnPageClick',
    TriggerDelayTime: 0,
    Duration: 0.5,
    ...more,
  })
/**
 * The names take their categories by position: emphasis 1, entry 2, exit 3.
 */
export const [emphasis, entry, exit] = [effect(1), effect(2), effect(3)]

/** One paragraph with each click. */
export const byParagraph = (count: number, type: string): DeckEffect[] =>
  Array.from({ length: count }, (_, n) =>
    entry(n + 1, type, { ParagraphEffect: true, ParagraphNumber: n + 1 }),
  )

/** The export has no groups: it writes their shapes one by one, each with the group's effects. */
export const group = (ShapeEffects: DeckEffect[], ...shapes: DeckShape[]): DeckShape[] =>
  shapes.map(shape => ({ ...shape, ShapeEffects }))

/**
 * In Wingdings the letter u shows as a diamond, and the font `fonts/bullets` draws the same letter
 * that way.
 */
export const bullets = (colour: string): TextStyle['list'] => ({
  Type: 'ppBulletUnnumbered',
  BulletHtml: `<span style="font-family:Wingdings;color:${colour}">u</span>`,
})

/**
 * The question goes into ProblemBodys and the options into the problem's Bullets, so Shapes stays
 * empty and numbered counts no effects here.
 */
export function problemSlide(stem: string[], problem: DeckProblem, options: string[] = []): DeckSlide {
  // Rows are 64 pixels apart, so option C sits at 204 + 2 * 64 = 332. There are six labels, hence
  // at most six options.
  const Bullets = options.map((option, index) => ({
    ...box([96, 204 + index * 64, 40, 40]),
    Label: 'ABCDEF'[index]!,
    Contents: [text([156, 204 + index * 64, 560, 40], option)],
  }))
  // Without options the Bullets field is left out altogether instead of being an empty list.
  return {
    LayoutIndex: 1,
    Shapes: [],
    ProblemBodys: [text([96, 84, 780, 96], stem, { size: 28, bold: true, spacing: 1.5 })],
    Problem: { ...problem, ...(options.length > 0 && { Bullets }), Submit: box([744, 440, 140, 42]) },
  }
}

/** Adds the numbers, ids and counts that follow from the slides' content. */
export const numbered = (deckId: number, slides: DeckSlide[]): DeckSlide[] =>
  slides.map((slide, index) => {
    const effects = slide.Shapes.flatMap(shape => shape.ShapeEffects ?? [])
    // What stands before `...slide` is a default that the slide may replace; what stands after it
    // is derived and always wins. The 0 in Math.max covers a slide without effects, which would
    // otherwise give -Infinity. Four labels on clicks 1 to 4 give 4 for both counts, but two
    // shapes that share click 1 give one click and two effects. A shape that brings its own ID
    // keeps it.
    return {
      Background: { Type: 'FillSolid', Data: '#ffffff' },
      MasterIndex: 1,
      LayoutIndex: 1,
      ...slide,
      SlideID: 256 + index,
      SlideIndex: index + 1,
      Cover: fileUrl(coverKey(deckId, index)),
      ClickCount: Math.max(0, ...effects.map(({ EffectClickIndex = 0 }) => EffectClickIndex)),
      EffectCount: effects.length,
      Shapes: slide.Shapes.map((shape, n) => ({ ID: n + 2, ZOrderPosition: n + 1, ...shape })),
    }
  })
