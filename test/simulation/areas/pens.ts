import fc from 'fast-check'
import { ProblemType } from '@/shared/constants'
import { sampleAnswer, tick } from '../../../stand-ins/pens/recordings'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import { endOf, margin, questionsOf, type Question } from './answers/memory'

/** Some students have no computer, and answer with a pen. */
const writers = 3

interface Marked {
  question: Question
  serial: string
  result: string
  at: number
  /** Surely: nothing happened to the teacher's client until it had been read. */
  isRead: boolean
}

const marked = memory((): Marked[] => [])

/** Those who have a pen and sit in this lesson, but not at a computer. */
function penOwners({ world, record, students }: Lesson) {
  const { pens, lessons } = world.school.code
  const service = world.school.service.worldOf(0)!
  return [...pens.penOwnersOf(service)]
    .filter(
      ([, one]) => lessons.roleIn(service, record, one) && students.every(({ name }) => name !== one.name),
    )
    .slice(0, writers)
}

const choiceTypes: unknown[] = [ProblemType.MultipleChoice, ProblemType.MultipleChoiceMA, ProblemType.Polling]

/** The question that the pens answer is the one that was sent last. */
function openChoice(lesson: Lesson): Question | undefined {
  const now = lesson.world.clock.now()
  const open = questionsOf(lesson).filter(question => question.dt < now && now < endOf(question))
  return open.length === 1 && choiceTypes.includes(open[0]!.problem.problemType) ? open[0] : undefined
}

/** Macs have none. */
const hasPens = ({ record, teacher: { computer } }: Lesson) =>
  record.digitalPen && computer.options.system === 'win32' && !computer.isAsleep

const numberOf = (serial: string) => Number(serial.slice(4))
const who = fc.nat({ max: writers - 1 })

/** Between strokes of a hand, and until a mark has been read. */
const readingTime = 5000

/** Digital pens. The questions are those of the area `answers`. */
export const pens: Area = {
  actions: [
    action({
      says: ([n, box], lesson) => `${penOwners(lesson)[n]?.[1].name} ticks ${box} on the card and sends it`,
      choice: fc.tuple(who, fc.constantFrom('A' as const, 'B' as const, 'C' as const)),
      weight: 60,
      can: (lesson, [n]) => hasPens(lesson) && penOwners(lesson)[n] && openChoice(lesson),
      async does(lesson, [n, box]) {
        const { teacher, world } = lesson
        const [serial] = penOwners(lesson)[n]!
        const { computer } = teacher
        const { page } = computer
        const question = openChoice(lesson)!
        const at = world.clock.now()
        const one = { question, serial, result: box, at, isRead: false }
        marked(lesson).push(one)
        const isQuiet = () =>
          computer.page === page && teacher.isTeaching && world.clock.now() - computer.line.since > 120_000
        const isListening = isQuiet() && at - question.dt > readingTime
        await computer.pens.commands.mark({ pens: [numberOf(serial)], boxes: [box, 'SUBMIT'] })
        await world.pass(readingTime)
        one.isRead = isListening && isQuiet()
      },
    }),
    action({
      says: (n, lesson) => `${penOwners(lesson)[n]?.[1].name} writes notes on paper`,
      choice: who,
      weight: 30,
      can: (lesson, n) => hasPens(lesson) && penOwners(lesson)[n],
      async does(lesson, n) {
        const [serial] = penOwners(lesson)[n]!
        // Some of it lies where the card has its boxes.
        const strokes = [...sampleAnswer(n), tick('B'), tick('SUBMIT')]
        const { commands } = lesson.teacher.computer.pens
        await commands.write({ pens: [numberOf(serial)], page: `1.${n + 1}`, strokes })
      },
    }),
  ],
  rules: [
    {
      says: 'A choice that was marked on the card in time counts, and no notes do',
      broken(lesson) {
        if (!lesson.record.digitalPen || !lesson.teacher.isTeaching) return undefined
        for (const [serial, { id, name }] of penOwners(lesson))
          for (const question of questionsOf(lesson)) {
            const own = marked(lesson).filter(one => one.serial === serial && one.question === question)
            const counted = question.answers.get(id)?.result
            const isSure = own.some(({ isRead, at }) => isRead && at + margin < endOf(question))
            const isRight = counted ? own.some(({ result }) => `${counted as string[]}` === result) : !isSure
            if (!isRight)
              return `${name}, slide ${question.id}: ${own.map(({ result }) => result)} marked, ${JSON.stringify(counted)} counts`
          }
        return undefined
      },
    },
  ],
}
