/*
 * Plays a simulated student who answers the problems sent in a lesson. Live unlock messages and
 * the catch-up after a reconnection both lead into one inner function, which invents a result at
 * once and posts it after a random delay. A set of problem ids shared by the two paths keeps the
 * student from answering one problem twice. A skill drawn once per student steers how often the
 * results are right.
 */
import { ProblemType } from '@/shared/constants'
import type { AnswerRecord } from '@/shared/endpoints/problems'
import { maxChoices, optionLabels, type SlideProblem } from '@/shared/records/problem'
import { findSlide } from '../presentations/presentations'
import type { Id } from '@/shared/records/id'
import type { Dice } from '../simulated-class/dice'
import type { Behaviour } from '../simulated-class/student'
import { sentProblemsOf } from './problems'

/**
 * Every student answers each problem after some seconds, most of them correctly. The console call may set
 * `answerWithin`, in milliseconds.
 */
export const answering: Behaviour = student => {
  const { dice, phone, options, lesson } = student
  // A missing, zero or non-numeric option falls back to 9000, because 0 and NaN are both falsy.
  // The delay range handed on below is then 900 to 9000.
  const within = Number(options.answerWithin) || 9000
  const sketch = new URL(`/sketches/${student.person.id}.svg`, student.person.avatar).href
  const skill = dice.between([0.45, 0.9])

  const seen = new Set<string>()

  function answer(prob: Id): void {
    if (seen.has(String(prob))) return
    seen.add(String(prob))
    // A phone is not given the solution, so a believable student has to peek.
    const problem = findSlide(lesson, prob)?.slide.problem
    if (!problem?.problemType) return
    const { problemType } = problem
    const result = invent(problem, dice, skill, sketch)
    // The result is already fixed here, but `dt` is read when the callback runs, so it tells the
    // time of posting.
    student.after([within / 10, within], () => {
      const record: AnswerRecord = { problemId: prob, problemType, dt: Date.now(), result }
      return phone.post('/api/v3/lesson/problem/answer', record)
    })
  }

  student.on('unlockproblem', ({ problem: { prob } }) => answer(prob))
  let wasConnected = false
  student.on('hello', () => {
    // After a lost connection, a phone finds in the timeline what was sent meanwhile.
    for (const prob of sentProblemsOf(lesson).keys()) {
      // On the first connection, problems sent earlier are only marked as seen, so a student who
      // joins late leaves them unanswered.
      if (wasConnected) answer(prob)
      else seen.add(String(prob))
    }
    wasConnected = true
  })
}

function invent(problem: SlideProblem, dice: Dice, skill: number, sketch: string): AnswerRecord['result'] {
  if (problem.problemType === ProblemType.ShortAnswer) {
    const content = [openings, reasons, closings].map(parts => dice.pick(parts)).join('')
    const pic = dice.chance(0.35) ? sketch : ''
    // The text is dropped only if there is a picture, so an answer is never wholly empty.
    return { content: pic && dice.chance(0.3) ? '' : content, pics: [{ pic, thumb: pic }] }
  }
  if (problem.problemType === ProblemType.FillBlank) {
    return (problem.blanks ?? []).map(({ answers }) =>
      answers.length > 0 && dice.chance(skill) ? dice.pick(answers) : dice.pick(mistakes(answers[0])),
    )
  }
  // The copy matters: `sort` works in place and would reorder the lesson's own problem. A vote
  // without a right answer goes on to the guesses.
  if (problem.answer?.length && dice.chance(skill)) return [...problem.answer].sort()
  const labels = optionLabels(problem)
  // Squaring favours the first options, so that the bars differ.
  const guess = () => labels[Math.floor(dice.random() ** 2 * labels.length)]!
  const count = Math.ceil(dice.random() * Math.min(maxChoices(problem), 3)) || 1
  return [...new Set(Array.from({ length: count }, guess))].sort()
}

function mistakes(right = ''): string[] {
  // `Number('')` is 0, so an empty answer is turned into NaN first and gets the wordy mistakes,
  // not the numeric ones.
  const value = Number(right || NaN)
  // The value doubled is listed twice to make it likelier: '5' gives '', '6', '10', '10' and '50'.
  if (!Number.isNaN(value)) return ['', ...[value + 1, value * 2, value * 2, value * 10].map(String)]
  return ['', '不知道', right.slice(0, -1), right.slice(1), right.slice(1)]
}

const openings = ['', '', '我认为', '根据定义，', '从课上的例子来看，', '我们讨论后觉得']
const reasons = [
  '关键是先确定研究对象，再逐步分析条件。',
  '可以先画图，把已知量和未知量的关系表示出来。',
  '结论只在理想条件下成立，实际情况还要考虑误差。',
  '可以取一个特殊情况来检验结果是否合理。',
  '两种方法本质相同，只是观察的角度不同。',
  '变化率才是问题的核心，而不是数值本身的大小。',
  '能量守恒，所以只需要比较初状态和末状态。',
]
const closings = [
  '',
  '',
  '最后别忘了检查单位。',
  '不过边界条件我还不太确定。',
  '生活中也有类似的现象，比如刹车时人会向前倾。',
  '如果再做一次实验，多测几组数据取平均值，结果会更可靠。',
]
