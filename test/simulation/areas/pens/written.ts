import fc from 'fast-check'
import { ProblemType } from '@/shared/constants'
import { linesOn } from '../../page/canvas'
import { action, memory, type Action, type Rule } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { exerciseTitle } from '../shown/seen'
import {
  endOf,
  hasPens,
  isTaken,
  margin,
  openQuestion,
  registeredAt,
  sentQuestions,
  who,
  writersOf,
  type Question,
} from './memory'

/** A line on paper, as its writer remembers it. */
interface Line {
  question: Question
  writer: string
  pen: number
  sheet: string
  /** No two lines of a lesson have the same, in pixels of the page. */
  height: number
  /** Where the station is. The papers stay on that computer. */
  computer: unknown
  /** Surely: the teacher's client had heard of the question, and nothing happened to it until the line was saved. */
  isTaken: boolean
}

const lines = memory((): { all: Line[]; count: number } => ({ all: [], count: 0 }))

export const hasWritten = (lesson: Lesson, writer: string, question: Question) =>
  lines(lesson).all.some(one => one.writer === writer && one.question === question)

export function openWritten(lesson: Lesson): Question | undefined {
  const question = openQuestion(lesson)
  return question?.problem.problemType === ProblemType.ShortAnswer ? question : undefined
}

const unitsPerPixel = 5
/** The students' lines are above this one, and the teacher's comments below. */
export const lastLine = 1500
/** Some lie where the answer card has its boxes. */
const heightOf = (count: number) => 1 + ((count * 97) % (lastLine - 1))
/** Beside the boxes, and in them. */
const columns = [600, 1300]

export const papersOn = (lesson: Lesson) => lesson.teacher.find('.digital-pen-subject')

/** The question whose papers are on the teacher's screen. */
export function questionShown(lesson: Lesson): Question | undefined {
  const { teacher, world, record } = lesson
  const id = /subject-digital-pen\/(\w+)/.exec(teacher.route)?.[1]
  const titleOf = (question: Question) =>
    world.school.code.presentations.findSlide(record, question.id)?.presentation.title
  return sentQuestions(lesson).findLast(one => (id ? one.id === id : titleOf(one) === exerciseTitle))
}

export const boardsOf = (lesson: Lesson) => [
  ...(papersOn(lesson)?.querySelectorAll<HTMLElement>('.student-board') ?? []),
]
const linesSeen = (board: Element) =>
  new Set([...linesOn(board.querySelector('.strokes')!)].filter(height => height < lastLine))

/** Answers on paper, and the teacher who looks at them. */
export const written: Action[] = [
  action({
    says: ([n, count, sheet], lesson) =>
      `${writersOf(lesson)[n]?.name} writes ${count} lines of the answer on sheet ${sheet}`,
    choice: fc.tuple(who, fc.integer({ min: 1, max: 5 }), fc.constantFrom('1.7', '1.7', '1.8')),
    weight: 150,
    can: (lesson, [n]) => hasPens(lesson) && writersOf(lesson)[n] && openWritten(lesson),
    async does(lesson, [n, count, sheet]) {
      const { name, pen } = writersOf(lesson)[n]!
      const { computer } = lesson.teacher
      const question = openWritten(lesson)!
      const own: Line[] = []
      const wasTaken = await isTaken(lesson, question, async () => {
        for (let line = 0; line < count; line++) {
          const height = heightOf(++lines(lesson).count)
          const x = columns[line % columns.length]!
          const stroke = [x, x + 100, x + 200].map(x => ({ x, y: height * unitsPerPixel }))
          const timeLeft = endOf(question) - lesson.world.clock.now()
          const isTaken = timeLeft > margin
          // What comes too late is no part of the answer.
          if (computer.pens.reaches(pen) && timeLeft > -margin)
            own.push({ question, writer: name, pen, sheet, height, computer, isTaken })
          await computer.pens.write(pen, { page: sheet, strokes: [stroke] })
          await lesson.world.pass(400)
        }
        lines(lesson).all.push(...own)
      })
      if (!wasTaken) for (const one of own) one.isTaken = false
    },
  }),
]

export const papersAreWhole: Rule = {
  says: 'The teacher sees what each student has written, on the right paper',
  broken(lesson) {
    const question = questionShown(lesson)
    if (!question || !lesson.teacher.isTeaching) return undefined
    for (const board of boardsOf(lesson)) {
      const writer = board.getAttribute('aria-label')!
      const seen = linesSeen(board)
      const own = lines(lesson).all.filter(
        one => one.question === question && one.writer === writer && one.computer === lesson.teacher.computer,
      )
      const mustBeSeen = (one: Line) => one.isTaken && registeredAt(lesson, one.pen) < Infinity
      const isSheet = (sheet: string) =>
        own.every(one => one.sheet !== sheet || !mustBeSeen(one) || seen.has(one.height)) &&
        [...seen].every(height => own.some(one => one.sheet === sheet && one.height === height))
      const isRight = seen.size > 0 ? own.some(({ sheet }) => isSheet(sheet)) : !own.some(mustBeSeen)
      if (!isRight) {
        const wrote = own.map(one => `${one.sheet}: ${one.height}${one.isTaken ? '' : '?'}`)
        return `${writer} wrote ${wrote.join(', ') || 'nothing'}, and ${[...seen].join(', ') || 'nothing'} is on the paper`
      }
    }
    return undefined
  },
}
