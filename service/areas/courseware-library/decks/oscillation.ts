/*
 * Builds a twelve-slide physics lesson on oscillation together with the pictures it shows. Small
 * helpers compute wave paths and fix the look of light and dark slides; the slide list combines
 * them with the shared shape builders, and the exported deck adds font, master and layouts. Slides
 * refer to pictures by key, to layouts by number and to each other by position, so these must
 * change together.
 */
import type { CollectionDeck, DeckSlide } from '@/shared/records/collection'
import {
  box,
  bullets,
  byParagraph,
  emphasis,
  entry,
  exit,
  fileUrl,
  fill,
  group,
  outline,
  picture,
  problemSlide,
  svg,
  text,
  type Rect,
} from '../shapes'

const [navy, blue, amber] = ['#12355b', '#2f7de1', '#ffb703']

/**
 * Samples a cosine every 4 units of x and returns it as SVG path data. The length is one full wave
 * in the same units; decay shrinks the amplitude per sample, not per unit. A width of 520 gives
 * 131 points, the last at x = 520, so widths should be multiples of 4.
 */
const wave = (width: number, middle: number, amplitude: number, length: number, decay = 0) =>
  Array.from({ length: width / 4 + 1 }, (_, n) => {
    // SVG's y grows downwards, so subtracting puts the crest first. With middle 430, amplitude 80
    // and length 320, y is 350 at x = 0 and 510 at x = 160, half a wave on.
    const y = middle - amplitude * Math.exp(-decay * n) * Math.cos((n * 8 * Math.PI) / length)
    return `${n ? 'L' : 'M'}${n * 4} ${y.toFixed(1)}`
  }).join('')

/**
 * The last argument is inserted as raw attributes, such as the opacity of the title waves.
 */
const curve = (path: string, colour: string, more = '') =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="4" stroke-linejoin="round" ${more}/>`
/**
 * The axis lies at 140 and the amplitude is 110, so the curve stays between 30 and 250 of the 280
 * high picture. A decay of 0.018 leaves about a tenth of the amplitude at the right edge, as
 * exp(-0.018 × 130) is 0.096.
 */
const graph = (colour: string, decay: number) =>
  svg(
    520,
    280,
    `<path d="M2 0V280M0 140H520" stroke="#9fb0c7" stroke-width="2"/>${curve(wave(520, 140, 110, 170, decay), colour)}`,
  )

/**
 * Each key is the path that slides pass to picture or fileUrl, so renaming one means changing
 * both. Later elements paint over earlier ones, which puts the amber wave above the faint blue
 * ones. In the spring picture the five repeated zigzags span 140 units and the line ends at x =
 * 234, exactly the left edge of the block; moving either means adjusting the other.
 */
export const oscillationPictures = {
  'decks/oscillation/title.svg': svg(
    960,
    540,
    `<linearGradient id="g" x2="1" y2="1"><stop stop-color="#0a1f38"/><stop offset="1" stop-color="#1c5aa0"/></linearGradient><rect width="960" height="540" fill="url(#g)"/>` +
      [20, 40, 60]
        .map(size => curve(wave(960, 430, size, 320), '#7fb8ff', `opacity="${size / 150}"`))
        .join('') +
      curve(wave(960, 430, 80, 320), amber),
  ),
  'decks/oscillation/footer.svg': svg(960, 40, `<path d="${wave(960, 18, 9, 320)}V40H0z" fill="#e3eefc"/>`),
  'decks/oscillation/mark.svg': svg(8, 36, `<rect width="8" height="36" rx="4" fill="${amber}"/>`),
  'decks/oscillation/spring.svg': svg(
    380,
    240,
    `<rect width="380" height="240" rx="16" fill="#f1f6fd"/><path d="M30 50V170H350" fill="none" stroke="${navy}" stroke-width="6"/>` +
      curve(`M30 130h20l10 -22${'l14 44l14 -44'.repeat(5)}l10 22h24`, blue) +
      `<rect x="234" y="92" width="75" height="75" rx="8" fill="${amber}"/><path d="M272 66h-70l14 -9m-14 9l14 9" fill="none" stroke="#e5484d" stroke-width="4"/>` +
      `<g font-family="serif" font-style="italic" font-size="26" fill="${navy}"><text x="232" y="52">F</text><text x="262" y="138">m</text><text x="120" y="94">k</text><text x="180" y="206">O</text><text x="266" y="206">x</text></g>`,
  ),
  'decks/oscillation/free.svg': graph(blue, 0),
  'decks/oscillation/damped.svg': graph('#e5484d', 0.018),
}

/**
 * Starts at x = 84 to leave room for the mark that the second layout draws from x = 64 to 72.
 */
const heading = (title: string) => text([84, 40, 800, 48], title, { size: 34, bold: true, colour: navy })
/**
 * Layout 2 is the second entry of the master's Layouts, counted from 1, and brings the mark beside
 * the heading.
 */
const content = (title: string, ...shapes: DeckSlide['Shapes']): DeckSlide => ({
  LayoutIndex: 2,
  Shapes: [heading(title), ...shapes],
})
/**
 * Layout 3 drops the master's shapes, so the footer wave doesn't cover the picture background.
 */
const dark = (...Shapes: DeckSlide['Shapes']): DeckSlide => ({
  LayoutIndex: 3,
  Background: { Type: 'FillPicture', Data: fileUrl('decks/oscillation/title.svg') },
  Shapes,
})

/**
 * The numbers are positions in the slide list, counted from 1, and the links on the second slide
 * use them: slide 3 gets SlideId 258. Inserting or moving a slide before the exercises means
 * updating them here.
 */
const chapters: [title: string, slide: number][] = [
  ['弹簧振子', 3],
  ['看一看，听一听', 6],
  ['课堂练习', 7],
]
/**
 * Three columns of 260 with gaps of 26 start at x = 64, 350 and 636. The last ends at 896, leaving
 * the same margin of 64 on the right of a 960 wide slide.
 */
const column = (index: number, top: number, height: number): Rect => [64 + index * 286, top, 260, height]
/**
 * Values are strings to keep their trailing zeros. Period and frequency are reciprocal, 1 / 2.00 =
 * 0.50, so change them together. The constant assertion keeps the effect names as literal types
 * for entry.
 */
const quantities = [
  ['振幅 A', '0.10', '离开平衡位置的最大距离 / m', 'Fly'],
  ['周期 T', '2.00', '完成一次全振动的时间 / s', 'FadedZoom'],
  ['频率 f', '0.50', '每秒全振动的次数 / Hz', 'Bounce'],
] as const
/**
 * Without the constant assertion the alignment would widen to a plain string.
 */
const centred = { align: 'center' } as const
const [video, audio] = [fileUrl('media/oscillator.mp4'), fileUrl('media/fork.mp3')]

/**
 * Order matters, because chapters points into this list. On the damping slide both curves share
 * one rectangle and the effect number 1: the free one leaves while the damped one enters 0.4
 * later. Choice answers are letters by option position, so reordering options changes the right
 * answer. In the blanks exercise, 5 oscillations in 10 s give 2 s and 0.5 Hz; Answer repeats the
 * Blanks in order, and their scores add up to Score.
 */
const slides: DeckSlide[] = [
  dark(
    text([80, 96, 800, 36], '大学物理 · 第四章', { size: 22, colour: amber }),
    text(
      [80, 140, 800, 90],
      '机械振动与简谐运动',
      { size: 60, bold: true, colour: '#fff' },
      {
        Shadow: {
          Style: 'msoShadowStyleOuterShadow',
          OffsetX: 0,
          OffsetY: 4,
          Blur: 12,
          ForeColor: '#06142a',
        },
      },
    ),
    text([80, 240, 800, 36], '从一根弹簧，读懂世界的节奏', { colour: '#c5dcfa' }),
  ),
  {
    ...content(
      '今天的路线',
      ...chapters.flatMap(([title], index) => [
        { ...box(column(index, 150, 240)), ...fill(blue, 0.9) },
        text(column(index, 185, 90), `0${index + 1}`, {
          ...centred,
          size: 72,
          colour: blue,
          font: 'Lumora Digits',
        }),
        text(column(index, 300, 50), title, { ...centred, size: 28, bold: true }),
      ]),
      text([64, 420, 400, 36], '<u>延伸阅读：生活中的共振 ↗</u>', { size: 20, colour: blue }),
    ),
    HyperLinks: [
      ...chapters.map(([, slide], index) => ({
        Bounds: [box(column(index, 150, 240))],
        SlideId: 255 + slide,
        SlideIndex: slide,
      })),
      null,
      { Bounds: [box([64, 420, 270, 36])], Address: 'https://www.lumora.example/help?topic=resonance' },
    ],
  },
  content(
    '弹簧振子',
    text(
      [64, 130, 440, 220],
      ['物体在平衡位置附近往复运动', '回复力总是指向平衡位置', '回复力的大小与位移成正比'],
      { list: bullets(amber), spacing: 2.6 },
      { ShapeEffects: byParagraph(3, 'Fade') },
    ),
    picture([516, 120, 380, 240], 'decks/oscillation/spring.svg'),
    text(
      [280, 392, 400, 72],
      '<i>F</i> = −<i>kx</i>',
      { ...centred, size: 40, colour: '#fff', font: 'serif' },
      { ...fill(navy), ShapeEffects: [entry(3, 'Ascend', { TriggerDelayTime: 0.3 })] },
    ),
  ),
  content(
    '描述振动的三个量',
    ...quantities.flatMap(([name, value, meaning, effect], index) =>
      group(
        [entry(index + 1, effect)],
        { ...box(column(index, 140, 290)), ...fill('#f1f6fd') },
        text(column(index, 140, 64), name, { ...centred, size: 28, bold: true, colour: '#fff' }, fill(blue)),
        text(column(index, 240, 90), value, { ...centred, size: 72, colour: navy, font: 'Lumora Digits' }),
        text(column(index, 360, 40), meaning, { ...centred, size: 17 }),
      ),
    ),
  ),
  content(
    '如果有阻力呢？',
    picture([64, 140, 520, 280], 'decks/oscillation/free.svg', { ShapeEffects: [exit(1, 'Fade')] }),
    picture([64, 140, 520, 280], 'decks/oscillation/damped.svg', {
      ShapeEffects: [entry(1, 'Appear', { TriggerDelayTime: 0.4 })],
    }),
    text([630, 170, 266, 100], '理想：振幅不变', centred, {
      ...outline(blue, 'msoLineDash'),
      ShapeEffects: [exit(1, 'Fade')],
    }),
    text(
      [630, 290, 266, 100],
      '实际：振幅衰减',
      { ...centred, bold: true },
      { ...fill(amber, 0.6), Rotation: -3, ShapeEffects: [entry(1, 'Split'), emphasis(2, 'Teeter')] },
    ),
  ),
  content(
    '看一看，听一听',
    {
      ...box([64, 130, 560, 315]),
      URL: 'lumo://ovvideo/id/1001',
      playurl: { quality20: video },
      playurls: { quality10: [video] },
      file_title: '弹簧振子的运动',
    },
    text([656, 150, 240, 120], ['振子在哪里最快？', '在哪里停下？'], {
      size: 22,
      list: { Type: 'ppBulletNumbered', Style: 'ppBulletArabicPeriod' },
    }),
    text([656, 330, 240, 40], '音叉 · 440 Hz', { size: 20, bold: true, colour: blue }),
    { ...box([656, 380, 240, 54]), URL: 'lumo://ovaudio/id/1002', playurl: audio },
  ),
  problemSlide(
    ['弹簧振子经过平衡位置时，哪个量最大？'],
    {
      Type: 'MultipleChoice',
      Answer: 'B',
      Score: 1,
      HasRemark: true,
      Remark: '平衡位置的势能为零，动能最大，所以速度最大。',
    },
    ['位移', '速度', '加速度', '回复力'],
  ),
  problemSlide(
    ['哪些做法能使弹簧振子的周期变长？'],
    { Type: 'MultipleChoiceMA', Answer: 'AC', Score: 2, HalfScore: 1 },
    ['增大振子的质量', '增大振幅', '换一根更软的弹簧', '换一根更硬的弹簧'],
  ),
  problemSlide(['振子在 10 s 内完成 5 次全振动，', '它的周期是 [填空1] s，频率是 [填空2] Hz。'], {
    Type: 'FillBlank',
    Answer: '2;0.5',
    Score: 2,
    Blanks: [
      { Num: 1, Score: 1, Answers: ['2'] },
      { Num: 2, Score: 1, Answers: ['0.5'] },
    ],
  }),
  problemSlide(['队伍过桥时为什么不能齐步走？', '请用今天学到的知识解释。'], {
    Type: 'ShortAnswer',
    Score: 5,
    VoiceAllowed: true,
  }),
  problemSlide(['下节课你最想做哪个实验？'], { Type: 'Polling', Answer: '1' }, [
    '用单摆测重力加速度',
    '用声音震碎酒杯',
    '让节拍器自己同步',
  ]),
  dark(
    text([80, 70, 800, 70], '带走三句话', { size: 44, bold: true, colour: '#fff' }),
    text(
      [80, 150, 800, 170],
      ['回复力与位移成正比，方向相反', '周期由质量和弹簧决定，与振幅无关', '阻力使振幅衰减'],
      { size: 26, colour: '#dcebff', list: bullets(amber) },
    ),
  ),
]

/**
 * The master's footer fills the bottom 40 units, from y = 500, on layouts that don't drop it, so
 * content should end above that. FontFamily must equal the font name used in the text calls for
 * the large digits.
 */
export const oscillation: CollectionDeck = {
  Title: '机械振动与简谐运动',
  Version: '5.3',
  Language: 'zh-CN',
  Width: 960,
  Height: 540,
  Fonts: [{ FontFamily: 'Lumora Digits', FontFile: fileUrl('fonts/digits') }],
  Masters: [
    {
      Shapes: [picture([0, 500, 960, 40], 'decks/oscillation/footer.svg')],
      Layouts: [
        { Shapes: [] },
        { Shapes: [picture([64, 46, 8, 36], 'decks/oscillation/mark.svg')] },
        { DropMasterShapes: true, Shapes: [] },
      ],
    },
  ],
  Slides: slides,
}
