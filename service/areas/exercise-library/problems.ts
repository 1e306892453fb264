/*
 * Builds the stored exercises of two libraries from short written lines. Helpers split a line into
 * a question and its options or answers and fill in the fields of a `LibraryProblem`, while
 * `./markup` supplies the rich text, the drawings and the formulas. The lists by subject are then
 * placed in a library and a folder, joined and numbered. All this runs once when the module loads,
 * so the drawings have to stand above the lists that use them.
 */
import { deployment } from '@/shared/deployment'
import { ExerciseType, type LibraryProblem } from '@/shared/records/exercise'
import { drawing, formula, rich, table } from './markup'

/**
 * The first three are filled in `ownLibrary` and the other two in `schoolLibrary`. That is decided
 * where `problems` is put together, not here.
 */
export const folders = {
  mechanics: { folder_id: 11, name: '力学' },
  oscillation: { folder_id: 12, name: '振动与波' },
  maths: { folder_id: 13, name: '高等数学' },
  programming: { folder_id: 21, name: 'Programming' },
  statistics: { folder_id: 22, name: 'Statistics' },
}

export interface StoredProblem {
  id: number
  libraryId: number
  /** 0 for none. */
  folderId: number
  content: LibraryProblem
}

/**
 * What a helper adds to an exercise. `more` is spread last, so it wins over the fields made from
 * the line.
 */
type Fields = Partial<LibraryProblem>

/**
 * A leading star marks a right option and is taken off its text. Keys come from the position: for
 * 焦耳, *牛顿, 瓦特 and 帕斯卡 the answer is B. There are six letters, so a seventh option would get no
 * key.
 */
const choices = (texts: string[]): Fields => ({
  Options: texts.map((text, n) => ({ key: 'ABCDEF'[n]!, value: rich(text.replace(/^\*/, '')) })),
  Answer: texts.flatMap((text, n) => (text.startsWith('*') ? ['ABCDEF'[n]!] : [])),
})

/** "question | option | *right option". Several right ones make it multiple choice, none a vote. */
function choice(difficulty: number, line: string, more: Fields = {}): LibraryProblem {
  // Only a bar with a space on both sides separates, so the option `|x|` among the maths exercises
  // stays whole.
  const [body = '', ...texts] = line.split(' | ')
  const fields = choices(texts)
  const { SingleChoice, MultipleChoice, Polling } = ExerciseType
  // The number of right options serves as the index. 0 and 1 find their type in the array, and
  // from 2 on the lookup gives undefined, which leaves multiple choice.
  const ProblemType = [Polling, SingleChoice][fields.Answer!.length] ?? MultipleChoice
  return { ProblemType, difficulty, Body: rich(body), ...fields, ...more }
}

/** "question [填空1] | answer / other answer", with an answer for each blank. */
function blanks(difficulty: number, line: string, more: Fields = {}): LibraryProblem {
  // The first group of answers belongs to [填空1], the second to [填空2]. Nothing compares their
  // number with the marks in the question, so the two have to be kept in step by hand.
  const [body = '', ...answers] = line.split(' | ')
  // Only a slash with spaces around it separates answers, so units and fractions keep theirs:
  // `0.02 / 1/50` gives the two answers 0.02 and 1/50 for one blank.
  const Blanks = answers.map(answer => ({
    Answers: answer.split(' / ').map(text => `<p>${text}</p>`),
    Score: 1,
  }))
  return { ProblemType: ExerciseType.FillBlank, difficulty, Body: rich(body), Blanks, ...more }
}

/**
 * The answer is the word `true` or `false` as a string, so that it equals the key of an option.
 */
const judgement = (difficulty: number, body: string, isTrue: boolean, more: Fields = {}): LibraryProblem => ({
  ProblemType: ExerciseType.Judgement,
  difficulty,
  Body: rich(body),
  Options: ['true', 'false'].map(key => ({ key, value: key })),
  Answer: [String(isTrue)],
  ...more,
})

/**
 * Some exercises pass an empty body and set `Body` after the spread, because theirs has several
 * paragraphs, and the helper makes only one.
 */
const shortAnswer = (difficulty: number, body: string, more: Fields = {}): LibraryProblem => ({
  ProblemType: ExerciseType.ShortAnswer,
  difficulty,
  Body: rich(body),
  ...more,
})

/**
 * Sets the flag together with the text, so that neither is given without the other. It can be
 * passed as `more` or spread into an exercise.
 */
const remark = (...paragraphs: string[]): Fields => ({ HasRemark: true, Remark: rich(...paragraphs) })

/**
 * The bob is two half circles, since a single arc cannot end where it began. They start 12 left of
 * the rod's end at (170, 130), which becomes the centre. The finished image is used by two
 * exercises.
 */
const pendulum = drawing(
  'pendulum',
  220,
  170,
  'M30 20H190M110 20L170 130M110 20V145M170 130m-12 0a12 12 0 1 0 24 0a12 12 0 1 0-24 0',
  [
    [122, 70, 'θ'],
    [150, 80, 'l'],
    [186, 150, 'm'],
  ],
)
const slope = drawing('slope', 260, 150, 'M20 130H240L20 30ZM88 40l46 20l-14 32l-46-20z', [
  [190, 124, 'θ'],
  [98, 72, 'm'],
])
/**
 * `curve` is added to the path of the axes, so it needs an `M` of its own, or it would go on from
 * the top of the v axis. `name` becomes the key of the picture, so a name used twice would
 * overwrite the earlier drawing.
 */
const graph = (name: string, curve: string) =>
  drawing(name, 110, 80, `M10 70H104M10 74V6${curve}`, [
    [94, 66, 't'],
    [16, 16, 'v'],
  ])

/**
 * Drawings and formulas are put into a line before it is split, so their markup must not contain a
 * bar between spaces. Where `choice` is spread, its line still gives the type, the options and the
 * answer, and the `Body` after it replaces the question. In the exercise with the table, 甲 and 乙
 * both have a momentum of 6.0 and 丙 has 5.0, so two stars make it multiple choice.
 */
const mechanics = [
  choice(
    3,
    `木块沿光滑斜面由静止下滑，如图所示。它的加速度是多少？${slope} | *${formula('g\\sin\\theta', 'g sin θ')} | ${formula('g\\cos\\theta', 'g cos θ')} | ${formula('g\\tan\\theta', 'g tan θ')} | ${formula('g', 'g')}`,
    remark('沿斜面方向的分力为', formula('F = mg\\sin\\theta', 'F = mg sin θ', 'block')),
  ),
  choice(
    2,
    `哪一条图线表示匀加速直线运动？ | *${graph('uniform-acceleration', 'M10 70L100 14')} | ${graph('uniform-velocity', 'M10 36H100')} | ${graph('slowing', 'M10 20Q40 64 100 66')}`,
  ),
  {
    ...choice(4, '根据下表，哪些小车的动量相同？ | *甲 | *乙 | 丙'),
    Body: rich(
      '三辆小车在水平轨道上运动：',
      table('小车 | 质量 / kg | 速度 / (m/s)', '甲 | 2.0 | 3.0', '乙 | 1.5 | 4.0', '丙 | 1.0 | 5.0'),
      '哪些小车的动量相同？',
    ),
  },
  choice(1, '力的国际单位是 | 焦耳 | *牛顿 | 瓦特 | 帕斯卡'),
  choice(1, '惯性的大小只取决于 | *质量 | 速度 | 受力'),
  choice(2, '匀速圆周运动中，哪些量保持不变？ | 速度 | *角速度 | *动能 | 加速度'),
  choice(2, '汽车速度加倍，刹车距离大约变为 | 2 倍 | *4 倍 | 8 倍'),
  choice(3, '系统动量守恒的条件是 | *合外力为零 | 没有摩擦 | 机械能守恒'),
  judgement(
    1,
    '作用力与反作用力作用在同一个物体上。',
    false,
    remark('它们分别作用在两个物体上，因此不能抵消。'),
  ),
  judgement(2, '物体的速度为零时，加速度一定为零。', false),
  judgement(1, '质量相同的物体，动能大的速度也大。', true),
  blanks(2, '自由落体 2 秒末的速度约为 [填空1] m/s，下落的高度约为 [填空2] m。 | 20 / 19.6 | 20 / 19.6'),
  blanks(3, '功的单位用基本单位表示为 [填空1]。 | kg·m²/s² / kg·m^2/s^2'),
  shortAnswer(4, '设计一个实验，测量滑动摩擦因数，并说明误差从哪里来。'),
  shortAnswer(3, '为什么火箭在真空中也能加速？'),
]

/**
 * Exercises with a table, a sound or a block formula write their `Body` as separate paragraphs.
 * `rich` leaves a paragraph that starts with a table unwrapped, so a table has to be an argument
 * of its own and cannot follow text in the same string.
 */
const oscillation = [
  {
    ...choice(3, '摆长加倍，周期变为 | 2 倍 | *1.41 倍 | 不变'),
    Body: rich(
      `单摆如图所示，${pendulum}`,
      '它的周期为',
      formula('T = 2\\pi\\sqrt{\\frac{l}{g}}', 'T = 2π √(l / g)', 'block'),
      '摆长加倍，周期变为',
    ),
  },
  {
    ...shortAnswer(5, ''),
    Body: rich(
      `弹簧振子的位移为 ${formula('x = A\\cos(\\omega t + \\varphi)', 'x = A cos(ωt + φ)')}，实验数据见下表。`,
      table('t / s | 0 | 0.5 | 1.0', 'x / cm | 4.0 | 0 | −4.0'),
      `求振幅、周期和初相。装置与图中的摆具有相同的周期。${pendulum}`,
    ),
    ...remark(
      `${formula('A = 4.0\\,\\mathrm{cm}', 'A = 4.0 cm')}，${formula('T = 2.0\\,\\mathrm{s}', 'T = 2.0 s')}，初相为零。`,
    ),
  },
  {
    ...shortAnswer(2, ''),
    Body: rich(
      '听音叉的声音，说出它的音高。',
      `<audio controls src="${deployment.objectStorage.public}media/fork.mp3"></audio>`,
    ),
  },
  choice(2, '单摆的周期与什么无关 | 摆长 | *摆球质量 | 重力加速度'),
  choice(1, '人耳能听到的频率范围大约是 | *20 Hz ~ 20 kHz | 2 Hz ~ 2 kHz | 200 Hz ~ 200 kHz'),
  choice(3, '哪些是横波？ | *绳波 | 声波 | *电磁波'),
  choice(3, '两列波相遇后 | *各自保持原来的特征 | 频率改变 | 振幅减半'),
  blanks(1, '频率为 50 Hz 的振动，周期为 [填空1] s。 | 0.02 / 1/50'),
  blanks(
    4,
    '共振时，驱动力的频率等于系统的<span style="text-decoration: underline;">　　　</span>频率 [填空1]。 | 固有',
    { OrderInsensitive: false },
  ),
  blanks(2, '简谐运动中势能最大处是 [填空1] 和 [填空2]。 | 正向最大位移 / 右端 | 负向最大位移 / 左端', {
    OrderInsensitive: true,
  }),
  judgement(2, '阻尼振动的振幅随时间减小。', true),
  judgement(3, '声波在真空中传播得最快。', false),
  shortAnswer(3, '举一个共振造成危害的例子，并说明如何避免。'),
]

/**
 * TeX commands need two backslashes here, because a single one starts an escape in a string: `\f`
 * would turn the start of `\frac` into a form feed.
 */
const maths = [
  choice(
    3,
    `${formula('\\lim_{x\\to 0}\\frac{\\sin x}{x}', 'lim sin x / x (x → 0)')} 等于 | 0 | *1 | 不存在`,
  ),
  choice(
    4,
    `${formula('\\int_0^1 x^2\\,dx', '∫ x² dx (0…1)')} 等于 | ${formula('\\frac{1}{2}', '1/2')} | *${formula('\\frac{1}{3}', '1/3')} | 1`,
    { source: 'xuekewang' },
  ),
  choice(2, '下列哪些函数处处可导？ | *sin x | |x| | *eˣ'),
  blanks(3, `${formula('\\ln x', 'ln x')} 的导数是 [填空1]。 | 1/x / x^-1`),
  blanks(5, '级数 1 + 1/2 + 1/4 + … 的和为 [填空1]。 | 2'),
  judgement(2, '可导的函数一定连续。', true),
  judgement(3, '连续的函数一定可导。', false),
  shortAnswer(4, `证明 ${formula('\\sqrt{2}', '√2')} 是无理数。`, { source: 'xuekewang' }),
]

/**
 * These stay outside the folders, and some lack a field that others have. The first two have no
 * starred option and so become votes with an empty answer. The `undefined` after the spread takes
 * the difficulty away from the judgement.
 */
const unclassified = [
  choice(1, '下节课你想做哪个实验？ | 单摆测重力加速度 | 共振 | 李萨如图形', { voteMode: 0 }),
  choice(1, '你想复习哪几章？ | 运动学 | 动力学 | 振动 | 波动', { voteMode: 1, PollingCount: 2 }),
  { ...judgement(1, '今天的作业已经完成。', true), difficulty: undefined },
  shortAnswer(1, '用一句话总结今天的内容。'),
]

/**
 * The text goes into the markup as it stands, so an ampersand is written as an entity. Only the
 * first star of an option is taken off, so `*# is` shows as `# is`.
 */
const programming = [
  choice(
    3,
    'Why does the C expression a&amp;b#+c not compile? | *# is no operator there | &amp; needs two operands | + is unary',
  ),
  choice(2, 'What does 7 / 2 give in C? | *3 | 3.5 | 4'),
  choice(2, 'Which of these are keywords of C? | *while | *return | print'),
  choice(4, 'Sorting n items by merging takes | O(n) | *O(n log n) | O(n²)'),
  blanks(1, 'A byte has [填空1] bits. | 8 / eight'),
  blanks(3, 'The first element of an array in C has the index [填空1]. | 0'),
  judgement(2, 'Every recursive function can be written with a loop.', true),
  judgement(1, 'A compiler runs the program.', false),
  shortAnswer(5, 'Explain how a hash table handles two keys with the same hash.'),
  choice(1, 'Which language shall we use for the project? | C | Python | Rust', { voteMode: 0 }),
]

/**
 * In the table, 2, 2, 3 and 2 students make nine marks. The fifth in order is a 5, which is the
 * starred median.
 */
const statistics = [
  {
    ...choice(3, 'The median is | 4 | *5 | 6'),
    Body: rich(
      'The marks of nine students:',
      table('Mark | 3 | 4 | 5 | 6', 'Students | 2 | 2 | 3 | 2'),
      'The median is',
    ),
  },
  choice(2, 'Which is least affected by outliers? | Mean | *Median | Range'),
  choice(2, 'Two fair coins both show heads with probability | *1/4 | 1/3 | 1/2'),
  choice(4, 'Which distributions are continuous? | *Normal | Binomial | *Uniform on [0, 1]'),
  blanks(2, 'The variance is the square of the [填空1]. | standard deviation'),
  judgement(3, 'Correlation implies causation.', false, remark('A third variable can cause both.')),
  judgement(1, 'A probability can be greater than one.', false),
  shortAnswer(4, 'Describe the central limit theorem in your own words.'),
  choice(
    5,
    `The maximum likelihood estimate of λ from ${formula('x_1,\\dots,x_n', 'x₁, …, xₙ')} is | *the mean | the median | the sum`,
  ),
  blanks(1, 'The probability of a certain event is [填空1]. | 1 / one'),
]

/**
 * The library's test asks for this number directly, so the two have to change together.
 */
export const ownLibrary = 501
export const schoolLibrary = 502

/**
 * Leaves out the id, which depends on the place in the joined list and not on the place in a
 * folder.
 */
const placed = (libraryId: number, folderId: number, problems: LibraryProblem[]) =>
  problems.map(content => ({ libraryId, folderId, content }))

/**
 * Ids count on from 9001 through both libraries: the unclassified exercises get 9001 to 9004, the
 * first one on oscillation 9005, and the school's library starts at 9041 after the 40 of the
 * other. An exercise added in the middle shifts the ids of all that follow it, while one added at
 * the very end shifts none.
 */
export const problems: StoredProblem[] = [
  ...placed(ownLibrary, 0, unclassified),
  ...placed(ownLibrary, folders.oscillation.folder_id, oscillation),
  ...placed(ownLibrary, folders.mechanics.folder_id, mechanics),
  ...placed(ownLibrary, folders.maths.folder_id, maths),
  ...placed(schoolLibrary, folders.programming.folder_id, programming),
  ...placed(schoolLibrary, folders.statistics.folder_id, statistics),
].map((problem, n) => ({ id: 9001 + n, ...problem }))
