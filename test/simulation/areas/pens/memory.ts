import fc from 'fast-check'
import { memory } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { endOf, margin, type Question } from '../answers/memory'

/** Some students have no computer, and answer with a pen. */
const writers = 3
export const who = fc.nat({ max: writers - 1 })

/** One of them, with the pen that they have in their hand. */
export interface Writer {
  id: number
  name: string
  pen: number
}

export const numberOf = (serial: string) => Number(serial.slice(4))

export const writersOf = memory(
  ({ world, record, students }: Lesson): Writer[] => {
    const { pens, lessons } = world.school.code
    const service = world.school.service.worldOf(0)!
    return [...pens.penOwnersOf(service)]
      .filter(
        ([, one]) => lessons.roleIn(service, record, one) && students.every(({ name }) => name !== one.name),
      )
      .slice(0, writers)
      .map(([serial, { id, name }]) => ({ id, name, pen: numberOf(serial) }))
  },
  ({ world }) => world,
)

/** Since when pens have been in the name of whoever has them now. */
export const registered = memory(
  () => new Map<number, number>(),
  ({ world }) => world,
)
/** The class has 60, which are in their owners' names from the beginning. */
export const ownPens = 60
export const registeredAt = (lesson: Lesson, pen: number) =>
  registered(lesson).get(pen) ?? (pen > ownPens ? Infinity : 0)

/** Where the lesson is presented, and since when. */
const seat = memory(() => ({ computer: undefined as unknown, since: 0 }))

/** The pens of this lesson are at the teacher's computer. Macs have none. */
export function hasPens(lesson: Lesson): boolean {
  const { record, teacher, world } = lesson
  const { computer } = teacher
  if (seat(lesson).computer !== computer) Object.assign(seat(lesson), { computer, since: world.clock.now() })
  return record.digitalPen === true && computer.options.system === 'win32' && !computer.isAsleep
}

/** Every question. Those of exercises on paper look alike, but their papers don't. */
export const sentQuestions = ({ world, record }: Lesson) => [
  ...world.school.code.problems.sentProblemsOf(record).values(),
]

/** The question that the pens answer is the one that was sent last. */
export function openQuestion(lesson: Lesson): Question | undefined {
  const now = lesson.world.clock.now()
  const open = sentQuestions(lesson).filter(question => question.dt < now && now < endOf(question))
  return open.length === 1 ? open[0] : undefined
}

/** A question has arrived, and a stroke is on the disk. */
const readingTime = 5000
/** So long after an outage the teacher's client is online again. */
const recovery = 120_000

/** The lesson's page of whoever teaches, as long as it isn't left. */
const lessonPage = ({ teacher: { computer } }: Lesson) =>
  (!computer.isAsleep && computer.page?.window.document.querySelector('.teacher-index')) || undefined

export const isOnline = ({ teacher: { computer }, world }: Lesson) =>
  computer.line.state === 'good' && world.clock.now() - computer.line.since > recovery

/**
 * The page that has surely heard of a question. It need not be online any more. A colleague who takes the lesson over, and
 * brings other pens, only hears of the questions that are sent or extended from then on.
 */
const knownOn = memory(() => new Map<Question, Element>())

/** Lets somebody think and then write. Resolves to whether the teacher's client has surely taken all of it. */
export async function isTaken(lesson: Lesson, question: Question, write: () => unknown): Promise<boolean> {
  const page = lessonPage(lesson)
  const wasOnline = isOnline(lesson)
  await lesson.world.pass(readingTime)
  const isThere = () => page !== undefined && lessonPage(lesson) === page
  if (wasOnline && isOnline(lesson) && isThere() && question.dt > seat(lesson).since)
    knownOn(lesson).set(question, page!)
  // The client looks for a station every few seconds.
  const hasStation = lesson.world.clock.now() - lesson.teacher.computer.pens.since > 2 * readingTime
  const isReady = hasStation && isThere() && knownOn(lesson).get(question) === page
  await write()
  await lesson.world.pass(readingTime)
  return isReady && isThere()
}

export { endOf, margin, type Question }
