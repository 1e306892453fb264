import fc from 'fast-check'
import { ProblemType } from '@/shared/constants'
import { sampleAnswer, tick } from '../../../../stand-ins/pens/recordings'
import { action, memory, type Action, type Rule } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { questionsOf } from '../answers/memory'
import {
  endOf,
  hasPens,
  isOnline,
  isTaken,
  margin,
  openQuestion,
  registeredAt,
  who,
  writersOf,
  type Question,
} from './memory'

interface Marked {
  question: Question
  writer: number
  pen: number
  result: string
  at: number
  /** The question's, which changes when there is more time. */
  dt: number
  /** Surely: nothing happened to the teacher's client until it had been sent in time. */
  isSent: boolean
}

/** The answer of a pen that has only just been registered is sent again after some seconds. */
const registration = 6000

const marked = memory((): Marked[] => [])

const choiceTypes: unknown[] = [ProblemType.MultipleChoice, ProblemType.MultipleChoiceMA, ProblemType.Polling]

function openChoice(lesson: Lesson): Question | undefined {
  const question = openQuestion(lesson)
  return question && choiceTypes.includes(question.problem.problemType) ? question : undefined
}

export const hasMarked = (lesson: Lesson, writer: number, question: Question) =>
  marked(lesson).some(one => one.writer === writer && one.question === question)

/** Choices on the printed card. */
export const marks: Action[] = [
  action({
    says: ([n, box], lesson) => `${writersOf(lesson)[n]?.name} ticks ${box} on the card and sends it`,
    choice: fc.tuple(who, fc.constantFrom('A' as const, 'B' as const, 'C' as const)),
    weight: 60,
    can: (lesson, [n]) => hasPens(lesson) && writersOf(lesson)[n] && openChoice(lesson),
    async does(lesson, [n, box]) {
      const { id, pen } = writersOf(lesson)[n]!
      const { pens } = lesson.teacher.computer
      const question = openChoice(lesson)!
      const one = { question, writer: id, pen, result: box, at: Infinity, dt: 0, isSent: false }
      const wasTaken = await isTaken(lesson, question, () => {
        Object.assign(one, { at: lesson.world.clock.now(), dt: question.dt })
        // Ticks that came too late would count as well, whoever had the pen.
        const isUsed = marked(lesson).some(other => other.pen === pen && other.question === question)
        if (pens.reaches(pen)) marked(lesson).push(one)
        return pens.mark(pen, { boxes: [...(isUsed ? (['RESET'] as const) : []), box, 'SUBMIT'] })
      })
      one.isSent = wasTaken && isOnline(lesson) && one.at + margin < endOf(question)
    },
  }),
  action({
    says: (n, lesson) => `${writersOf(lesson)[n]?.name} writes notes on paper`,
    choice: who,
    weight: 15,
    // During a written question they would be its answer.
    can: (lesson, n) =>
      hasPens(lesson) && writersOf(lesson)[n] && (openChoice(lesson) ?? !openQuestion(lesson)),
    async does(lesson, n) {
      // Some of it lies where the card has its boxes.
      const strokes = [...sampleAnswer(n), tick('B'), tick('SUBMIT')]
      const { pen } = writersOf(lesson)[n]!
      await lesson.teacher.computer.pens.write(pen, { page: `1.${n + 1}`, strokes })
    },
  }),
]

/** Whether the service has known in time whose pen it was. */
function isRegistered(lesson: Lesson, { pen, question, at, dt }: Marked): boolean {
  const since = registeredAt(lesson, pen)
  return since < at || (question.dt === dt && since + registration < endOf(question))
}

export const marksCount: Rule = {
  says: 'A choice that was marked on the card in time counts, and no notes do',
  broken(lesson) {
    if (!lesson.record.digitalPen || !lesson.teacher.isTeaching) return undefined
    for (const { id, name } of writersOf(lesson))
      for (const question of questionsOf(lesson)) {
        const own = marked(lesson).filter(one => one.writer === id && one.question === question)
        const counted = question.answers.get(id)?.result
        const isSure = own.some(one => one.isSent && isRegistered(lesson, one))
        const isRight = counted ? own.some(({ result }) => `${counted as string[]}` === result) : !isSure
        if (!isRight)
          return `${name}, slide ${question.id}: ${own.map(({ result }) => result)} marked, ${JSON.stringify(counted)} counts`
      }
    return undefined
  },
}
