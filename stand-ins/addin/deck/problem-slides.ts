/** One slide for each type of problem, with the record that the add-in reports for it. */
import { ProblemType } from '@/shared/constants'
import type { Box, SlideProblem } from '@/shared/records/problem'
import { hundredths } from '@/shared/score'
import { colors, page, rect, text } from './drawing'
import type { DeckSlide } from './deck'

/**
 * Drawn as the button and also stored in each problem's record, so both keep the same place when
 * these numbers change.
 */
export const submit = { left: 760, top: 440, width: 140, height: 44 }

/**
 * The label's middle lies at 760 + 70 = 830, halfway along the width of 140, so the 70 has to
 * change along with the width.
 */
export const submitButton =
  rect(submit, colors.soft, 6) +
  text(submit.left + 70, submit.top + 30, '提交', { size: 20, color: 'white', centred: true })

/** The letter of an option, in a circle if only one may be chosen. */
export const optionBadge = (box: Box & { label: string }, type?: ProblemType) =>
  rect(box, colors.ink, box.width * (type === ProblemType.MultipleChoiceMA ? 0.15 : 0.5)) +
  text(box.left + box.width / 2, box.top + Math.round(box.width * 0.7), box.label, {
    ...{ size: Math.round(box.width * 0.55), color: 'white', centred: true },
  })

/**
 * Builds the picture and the record from the same lines and choices, so what is drawn matches what
 * is reported. Both go into the drawing as they come: a caller whose texts may hold markup signs
 * has to escape them first.
 */
export function problemSlide(
  [heading, english]: [string, string],
  lines: string[],
  choices: string[],
  fields: SlideProblem,
): DeckSlide {
  // Letters go by position, so the third choice gets C. There are four of them, which limits a
  // slide to four choices.
  const options = choices.map((value, n) => ({ key: 'ABCD'[n]!, value }))
  // The options start below the body: with one line their tops are 154 + 56 = 210, then 270, 330
  // and 390. Without choices the list is empty and the record gets neither options nor bullets.
  const bullets = options.map(({ key }, n) => ({
    label: key,
    left: 64,
    top: 154 + lines.length * 56 + n * 60,
    width: 40,
    height: 40,
  }))
  const content = [
    ...lines.map((line, n) => text(60, 170 + n * 56, line, { size: 28 })),
    ...bullets.map(
      (box, n) => optionBadge(box, fields.problemType) + text(box.left + 60, box.top + 29, choices[n]!),
    ),
    fields.Score ? text(850, 74, `${fields.Score} 分`, { size: 22, color: colors.blue, bold: true }) : '',
    submitButton,
  ]
  // The given fields come last, so their answer replaces the empty one, and a score given there
  // would win over the derived one.
  const problem: SlideProblem = {
    body: lines.join(''),
    answer: [],
    from: 0,
    hasRemark: Boolean(fields.remark),
    submit,
    ...(options.length > 0 && { options, bullets }),
    ...(fields.Score && { score: hundredths(fields.Score) }),
    ...fields,
  }
  return { pictures: [page(heading, english, content.join(''))], problem }
}

export const singleChoice = problemSlide(
  ['单选题', 'Single choice'],
  ['振子经过平衡位置时，哪个量最大？'],
  ['位移', '速度', '加速度', '回复力'],
  {
    problemType: ProblemType.MultipleChoice,
    answer: ['B'],
    Score: 2,
    remark: '在平衡位置，位移、回复力和加速度都为零，势能全部转化为动能，所以速度最大。',
  },
)

/**
 * The half score is written out in both units, 2 points and 200 hundredths, because problemSlide
 * derives the full score alone.
 */
export const multipleChoice = problemSlide(
  ['多选题', 'Multiple choice'],
  ['弹簧振子的周期与哪些量有关？'],
  ['振子的质量', '振幅', '弹簧的劲度系数', '重力加速度'],
  { problemType: ProblemType.MultipleChoiceMA, answer: ['A', 'C'], Score: 4, HalfScore: 2, halfScore: 200 },
)

export const vote = problemSlide(
  ['投票', 'Vote'],
  ['下节课你想做哪些实验？（最多选两项）'],
  ['单摆测重力加速度', '共振', '耦合摆', '李萨如图形'],
  { problemType: ProblemType.Polling, pollingCount: 2, anonymous: false },
)

export const anonymousVote = problemSlide(
  ['匿名投票', 'Anonymous vote'],
  ['今天的进度怎么样？'],
  ['太快了', '正合适', '可以再快一些'],
  { problemType: ProblemType.AnonymousPolling, pollingCount: 1, anonymous: true },
)

/**
 * Score counts points and score hundredths, 1.5 and 150, so the two have to change together.
 */
const blank = (num: number, ...answers: string[]) => ({
  num,
  Score: 1.5,
  score: 150,
  answers,
  fuzzyMatch: false,
  caseSensitive: false,
})

/**
 * The numbers in the markers match those of the blanks, and two blanks of 1.5 points add up to the
 * Score of 3.
 */
export const fillBlank = problemSlide(
  ['填空题', 'Fill in the blanks'],
  ['一个振子在 10 秒内完成 20 次全振动，', '它的周期是 [填空1] 秒，频率是 [填空2] 赫兹。'],
  [],
  {
    problemType: ProblemType.FillBlank,
    Score: 3,
    orderInsensitive: false,
    blanks: [blank(1, '0.5', '1/2'), blank(2, '2')],
  },
)

export const shortAnswer = problemSlide(
  ['主观题', 'Short answer'],
  ['举一个生活中近似为简谐运动的例子，', '并说明它的回复力从哪里来。'],
  [],
  { problemType: ProblemType.ShortAnswer, Score: 10, voiceAllowed: false },
)
