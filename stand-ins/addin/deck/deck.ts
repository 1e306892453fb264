/** The presentation that is open in the stand-in program. */
import type { SlideShape } from '@/shared/records/presentation'
import type { Box, SlideProblem } from '@/shared/records/problem'
import { bullets, colors, oscillator, page, picture, rect, slideSize, stroke, text, wave } from './drawing'
import * as problems from './problem-slides'

/**
 * Needs at least one picture, since the number of steps is counted from them.
 */
export interface DeckSlide {
  /** SVG, one for each build step. The last shows the whole slide. */
  pictures: string[]
  problem?: SlideProblem
  shapes?: SlideShape[]
  /** The speaker notes. */
  note?: string
}

/**
 * The drawn rectangle and the media shape share this box, so that the player covers exactly what
 * the picture shows. It is in slide units, as is the next.
 */
const videoBox = { left: 320, top: 130, width: 576, height: 324 }
const audioBox = { left: 560, top: 400, width: 320, height: 27 }
const officeMediaShape = 16

/**
 * Turns a box into the record of a media shape. The id has to differ from those of other shapes on
 * the slide.
 */
const media = (PPTShapeId: number, URL: string, { left, top, width, height }: Box): SlideShape => ({
  ...{ PPTShapeId, PPTShapeType: officeMediaShape, URL, ZOrderPosition: 1, Rotation: 0 },
  ...{ Left: left, Top: top, Width: width, Height: height },
})

/**
 * Two waves run behind the heading, and the yellow one dies away to the right. They are drawn
 * first because later SVG elements cover earlier ones.
 */
const titlePage = (heading: string, subtitle: string) =>
  picture(
    colors.ink,
    wave({ left: 0, top: 370, width: 960, height: 120 }, 3, colors.blue) +
      wave({ left: 0, top: 340, width: 960, height: 180 }, 5, colors.accent, 2.5) +
      text(80, 200, heading, { size: 72, color: 'white', bold: true }) +
      text(84, 256, subtitle, { size: 26, color: colors.line }),
  )

/**
 * The slide with build steps reveals these one at a time: step 0 shows none, step 1 the first, and
 * step 3 all of them. The spring has another length at each step, so every picture differs.
 */
const causes = ['物体偏离平衡位置', '弹簧产生回复力 F = −kx', '惯性使它越过平衡位置']

/**
 * The order of the keys is the order of the slides, and `slideNumbers` counts by it: `title` is 1,
 * `buildSteps` 2, `equation` 3. A slide put in between moves the numbers of all that follow.
 * `satisfies` checks the slides but keeps their names in the type, so a wrong name doesn't
 * compile.
 */
const slides = {
  title: {
    pictures: [titlePage('简谐运动', 'Simple harmonic motion · 大学物理 第七讲')],
    note: '开场先请大家推一下讲台上的摆，数一数它一分钟摆动多少次。',
  },
  buildSteps: {
    pictures: [150, 240, 200, 70].map((length, step) =>
      page(
        '物体为什么会振动',
        'Why things oscillate',
        bullets(210, causes.slice(0, step)) + oscillator(550, 340, length),
      ),
    ),
  },
  equation: {
    pictures: [
      page(
        '位移随时间的变化',
        'Displacement over time',
        stroke('M100 150V400M100 275H880', colors.line) +
          wave({ left: 100, top: 175, width: 750, height: 200 }, 2.5, colors.blue) +
          text(72, 184, 'A', { color: colors.soft }) +
          text(870, 305, 't', { color: colors.soft }) +
          text(480, 456, 'x = A cos(ωt + φ)　　T = 2π √(m / k)', { size: 30, bold: true, centred: true }),
      ),
    ],
  },
  video: {
    pictures: [
      page(
        '观察振子',
        'Watch the oscillator',
        bullets(220, ['哪里最快？', '哪里最慢？', '周期是多少？']) + rect(videoBox, '#000000'),
      ),
    ],
    shapes: [media(7, 'lumo://ovvideo/id/1001', videoBox)],
  },
  singleChoice: problems.singleChoice,
  multipleChoice: problems.multipleChoice,
  fillBlank: problems.fillBlank,
  audio: {
    pictures: [
      page(
        '听得见的振动',
        'An oscillation you can hear',
        wave({ left: 60, top: 150, width: 840, height: 150 }, 12, colors.blue, 2.5) +
          bullets(370, ['音叉每秒振动 440 次', '阻尼使振幅逐渐减小']) +
          rect(audioBox, colors.line, 14),
      ),
    ],
    shapes: [media(9, 'lumo://ovaudio/id/1002', audioBox)],
  },
  shortAnswer: problems.shortAnswer,
  vote: problems.vote,
  anonymousVote: problems.anonymousVote,
  last: { pictures: [titlePage('下节课见', 'Next time: damping and resonance · 阻尼与共振')] },
} satisfies Record<string, DeckSlide>

/**
 * The path follows from the title, so two decks need different titles to have different paths. The
 * list is used as it is and not copied.
 */
const deckOf = (title: string, list: DeckSlide[]) => ({
  title,
  path: `C:\\课件\\${title}.pptx`,
  ...slideSize,
  slides: list,
})
export type Deck = ReturnType<typeof deckOf>

/**
 * `Object.values` gives the slides in the order in which they are written above.
 */
export const deck = deckOf('简谐运动', Object.values<DeckSlide>(slides))

/** Can be opened beside it. A number stands for another kind of slide here. */
export const otherDeck = deckOf('阻尼振动', [
  { pictures: [titlePage('阻尼振动', 'Damped oscillation · 大学物理 第八讲')] },
  problems.shortAnswer,
  problems.vote,
  slides.equation,
  problems.fillBlank,
  slides.audio,
  problems.singleChoice,
  slides.last,
])

/**
 * Has a single picture, and so no build steps.
 */
export const newSlide = (heading: string): DeckSlide => ({
  pictures: [page(heading, 'A new slide', bullets(220, [heading]))],
})

/**
 * The steps still to come after a slide's first picture. Four pictures make 3 steps, and a single
 * picture makes 0.
 */
export const stepsOf = ({ slides }: Deck) => slides.map(({ pictures }) => pictures.length - 1)

/** Each slide's number, counted from 1. */
export const slideNumbers = Object.fromEntries(Object.keys(slides).map((name, n) => [name, n + 1])) as Record<
  keyof typeof slides,
  number
>
