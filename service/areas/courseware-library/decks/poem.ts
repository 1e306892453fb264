/*
 * Builds a five-slide lesson on a Tang poem, with its background picture. The first two slides set
 * vertical text over the river scene through column, while the others lie on plain paper, using
 * the shared text and problem builders. The picture's key and the address in river must stay the
 * same path.
 */
import type { CollectionDeck, DeckShape, DeckSlide } from '@/shared/records/collection'
import {
  box,
  byParagraph,
  entry,
  fileUrl,
  fill,
  outline,
  problemSlide,
  svg,
  text,
  type Rect,
} from '../shapes'

const [ink, red, paper] = ['#2b2a28', '#b5382d', '#f7f0e1']

/**
 * Layers are painted from back to front: sun, far hills, near hills, foreground, tower. The loop
 * draws three storeys around x = 100, each 30 higher and 16 narrower than the one below: 84, 68
 * and 52 wide.
 */
export const poemPictures = {
  'decks/poem/river.svg': svg(
    960,
    540,
    `<rect width="960" height="540" fill="${paper}"/><circle cx="250" cy="270" r="84" fill="#d9603f" opacity=".85"/>` +
      '<path d="M0 340L90 250l80 70l70 -30l120 70l120 -30l200 110l280 20V540H0z" fill="#b9bcb0"/>' +
      '<path d="M0 400l130 -70l140 80l110 -30l220 100l360 20V540H0z" fill="#7d877f"/>' +
      '<path d="M0 480Q200 430 420 490T960 490V540H0z" fill="#dcc48e"/>' +
      `<g fill="${ink}">${[0, 1, 2].map(n => `<path d="M${58 + n * 8} ${318 - n * 30}q22 -4 ${42 - n * 8} -20q${20 - n * 8} 16 ${42 - n * 8} 20h-18v22h-${48 - n * 16}v-22z"/>`).join('')}<path d="M70 338h60l14 60H56z"/></g>`,
  ),
}

/** One line of text from top to bottom. */
function column(rect: Rect, line: string, size: number, more: Partial<DeckShape> = {}): DeckShape {
  // Bounds are relative to the shape, hence the origin 0, 0. The paragraph and its single line
  // share them and fill the whole shape.
  const Bound = box([0, 0, rect[2], rect[3]])
  // The size is not set here but on the shape, as FontSize. The line is inserted as markup, so
  // special characters would need escaping.
  const Html = `<span style="color:${ink};font-family:'Songti SC',SimSun,serif;letter-spacing:0.2em">${line}</span>`
  const Paragraphs = [{ Bound, Lines: [{ Bound, Html }] }]
  return {
    ...box(rect),
    FontSize: size,
    Orientation: 'msoTextOrientationVerticalFarEast',
    Paragraphs,
    ...more,
  }
}

const river = (...Shapes: DeckShape[]): DeckSlide => ({
  Background: { Type: 'FillPicture', Data: fileUrl('decks/poem/river.svg') },
  Shapes,
})
/**
 * Background comes after the spread, so it replaces one that the slide already has.
 */
const onPaper = (slide: DeckSlide): DeckSlide => ({
  ...slide,
  Background: { Type: 'FillSolid', Data: paper },
})
/**
 * In reading order. The columns go from right to left, at x = 800, 710, 620 and 530, and their
 * effects are numbered 1 to 4. The last verse is also the answer to the blank exercise.
 */
const verses = ['白日依山尽', '黄河入海流', '欲穷千里目', '更上一层楼']

/**
 * Needs no fonts, masters or layouts of its own. The 3 in byParagraph matches the three paragraphs
 * of that text, so adding a paragraph means raising it.
 */
export const poem: CollectionDeck = {
  Title: '唐诗赏析：登鹳雀楼',
  Width: 960,
  Height: 540,
  Slides: [
    river(
      column([740, 56, 90, 380], '登鹳雀楼', 72),
      column([670, 150, 36, 220], '唐·王之涣', 26),
      text(
        [664, 330, 44, 44],
        '诗',
        { size: 26, colour: paper, align: 'center' },
        { ...fill(red), Rotation: 4 },
      ),
    ),
    river(
      ...verses.map((verse, index) =>
        column([800 - index * 90, 70, 60, 320], verse, 48, {
          ShapeEffects: [entry(index + 1, 'Fade', { Duration: 1 })],
        }),
      ),
    ),
    onPaper({
      Shapes: [
        text([80, 50, 800, 60], '二十个字里有什么', { size: 38, bold: true, colour: red }),
        text(
          [90, 140, 780, 230],
          ['景：落日、群山、大河，由近及远', '势：“依”写静，“入”写动', '理：站得高，才能看得远'],
          {
            size: 28,
            colour: ink,
            spacing: 2.4,
            list: { Type: 'ppBulletNumbered', Style: 'ppBulletTradChinPeriod' },
          },
          { ShapeEffects: byParagraph(3, 'Ascend') },
        ),
        text(
          [80, 400, 800, 70],
          '四句两两对仗，读来却一气呵成',
          { colour: red, align: 'center' },
          outline(red, 'msoLineRoundDot'),
        ),
      ],
    }),
    onPaper(
      problemSlide(['欲穷千里目，[填空1]。'], {
        Type: 'FillBlank',
        Answer: '更上一层楼',
        Score: 1,
        Blanks: [{ Num: 1, Score: 1, Answers: ['更上一层楼'], FuzzyMatch: true }],
      }),
    ),
    onPaper(
      problemSlide(['你有过“更上一层楼”的时刻吗？', '用两三句话写下来。'], { Type: 'ShortAnswer', Score: 3 }),
    ),
  ],
}
