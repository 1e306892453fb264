/*
 * Builds a sample deck about the water cycle and the SVG pictures it shows. The tables of stages
 * and shares are turned into shapes while the module loads, so the deck is plain data once
 * imported. Slides refer to pictures by storage key through fileUrl, and library.ts stores the
 * pictures under those same keys, so a key must be changed in both places. Ids, covers and click
 * counts are absent here, because storedDeck adds them through numbered.
 */
import type { CollectionDeck, DeckSlide } from '@/shared/records/collection'
import {
  box,
  byParagraph,
  entry,
  fileUrl,
  fill,
  picture,
  problemSlide,
  svg,
  text,
  type Rect,
} from '../shapes'

const teal = '#0b6e75'

/**
 * The origin is the centre of the left circle, so a cloud reaches from x - 34 to x + 126 and from
 * y - 60 to y + 34. The one at (700, 90) ends at y = 124, just above the rain that starts at 140.
 */
const cloud = (x: number, y: number, colour: string) =>
  `<g transform="translate(${x} ${y})" fill="${colour}"><circle r="34"/><circle cx="44" cy="-16" r="44"/><circle cx="92" r="34"/><rect width="92" height="34"/></g>`

/**
 * In the shore, the first curve and seven repeats of 120 pixels make up the width of 960. Each `t`
 * mirrors the curve before it, so crests and troughs alternate.
 */
export const waterCyclePictures = {
  'decks/water/landscape.svg': svg(
    960,
    540,
    '<linearGradient id="g" y2="1" x2="0"><stop stop-color="#bfe6f5"/><stop offset="1" stop-color="#f4fbf6"/></linearGradient><rect width="960" height="540" fill="url(#g)"/>' +
      '<circle cx="96" cy="84" r="68" fill="#ffd35c" opacity=".35"/><circle cx="96" cy="84" r="46" fill="#ffc93c"/>' +
      '<path d="M480 470L720 250l70 70l70 -100l100 130V540H480z" fill="#6fa79a"/><path d="M860 220l38 50l-30 -8l-16 16l-24 -12z" fill="#fff"/>' +
      '<path d="M340 540Q520 390 720 410T960 390V540z" fill="#8fcb86"/><path d="M0 440q60 -20 120 0t120 0t120 0t120 10Q560 500 540 540H0z" fill="#2a9cc4"/>' +
      '<path d="M740 410Q700 470 620 470T490 490" fill="none" stroke="#2a9cc4" stroke-width="16" stroke-linecap="round"/>' +
      cloud(380, 80, '#fff') +
      cloud(700, 90, '#dde7ee') +
      [700, 730, 760, 790]
        .map(x => `<path d="M${x} 140l-16 64" stroke="#2a9cc4" stroke-width="4" stroke-dasharray="14 10"/>`)
        .join(''),
  ),
  'decks/water/shore.svg': svg(
    960,
    40,
    `<path d="M0 20q60 -20 120 0${'t120 0'.repeat(7)}V40H0z" fill="#bfe6f5"/>`,
  ),
}

/**
 * Layout 2 drops the master's shapes. Without it the shore strip would lie over the water that
 * this background already has.
 */
const landscape = (...Shapes: DeckSlide['Shapes']): DeckSlide => ({
  LayoutIndex: 2,
  Background: { Type: 'FillPicture', Data: fileUrl('decks/water/landscape.svg') },
  Shapes,
})
const heading = (title: string) => text([64, 40, 830, 56], title, { size: 36, bold: true, colour: teal })

/**
 * The position in the list is the click that reveals the label: Evaporation comes with click 1,
 * Collection with click 4. The effect's name gets its `msoAnimEffect` prefix in shapes.ts.
 */
const stages: [name: string, rect: Rect, effect: string][] = [
  ['1  Evaporation ↑', [90, 310, 220, 52], 'Ascend'],
  ['2  Condensation →', [310, 140, 240, 52], 'GrowAndTurn'],
  ['3  Precipitation ↓', [630, 216, 230, 52], 'RandomBars'],
  ['4  Collection ←', [600, 476, 210, 52], 'FadedSwivel'],
]

/**
 * A bar is 2 + 5.4 pixels per percent wide, so that even 0.1 % stays visible at 2.54 pixels.
 * Oceans get 523.1 pixels and end at x = 803.1; the percentage follows 14 pixels further right and
 * its box ends at 927.1, still on the slide.
 */
const shares: [name: string, percent: number][] = [
  ['Oceans', 96.5],
  ['Ice and snow', 1.7],
  ['Groundwater', 1.7],
  ['Lakes, rivers, air', 0.1],
]

/**
 * The count given to byParagraph must match the number of questions beside the video, as each
 * click reveals one paragraph.
 */
export const waterCycle: CollectionDeck = {
  Title: 'The Water Cycle',
  Version: '5.3',
  Language: 'en-US',
  Width: 960,
  Height: 540,
  Masters: [
    {
      Shapes: [picture([0, 500, 960, 40], 'decks/water/shore.svg')],
      Layouts: [{ Shapes: [] }, { DropMasterShapes: true, Shapes: [] }],
    },
  ],
  Slides: [
    landscape(
      { ...box([0, 190, 600, 160]), ...fill('#fff', 0.2) },
      text([64, 210, 520, 76], 'The Water Cycle', { size: 58, bold: true, colour: teal }),
      text([64, 290, 520, 36], 'The same water, for four billion years'),
    ),
    landscape(
      ...stages.map(([name, rect, effect], index) =>
        text(
          rect,
          name,
          { size: 22, bold: true, colour: '#fff', align: 'center' },
          { ...fill(teal, 0.1), ShapeEffects: [entry(index + 1, effect)] },
        ),
      ),
    ),
    {
      Shapes: [
        heading("Where is the Earth's water?"),
        ...shares.flatMap(([name, percent], index) => [
          text([64, 150 + index * 76, 210, 48], name, { size: 22 }),
          { ...box([280, 150 + index * 76, 2 + percent * 5.4, 48]), ...fill('#2a9cc4') },
          text([296 + percent * 5.4, 150 + index * 76, 110, 48], `${percent} %`, {
            bold: true,
            colour: teal,
          }),
        ]),
      ],
    },
    {
      Background: { Type: 'FillSolid', Data: '#bfe6f5', Transparency: 0.7 },
      Shapes: [
        heading('Watch: a cloud in a jar'),
        { ...box([64, 130, 540, 304]), URL: 'lumo://blbvvideo/id/BV1cloud_1' },
        text(
          [630, 150, 290, 260],
          ['Why warm water?', 'Why ice on the lid?', 'What does smoke add?'],
          { size: 22, spacing: 3, list: { Type: 'ppBulletNumbered', Style: 'ppBulletRomanUCPeriod' } },
          { ShapeEffects: byParagraph(3, 'Wipe') },
        ),
      ],
    },
    problemSlide(['What drives the water cycle?'], { Type: 'MultipleChoice', Answer: 'C', Score: 1 }, [
      "The Moon's pull",
      "The Earth's hot core",
      'Energy from the Sun',
    ]),
    problemSlide(
      ['Which stages should we go over again?'],
      { Type: 'AnonymousPolling', Answer: '2', Anonymous: true },
      ['Evaporation', 'Condensation', 'Precipitation', 'Collection'],
    ),
  ],
}
