import type { Person } from '../../people/person'
import { memory } from '../../story/area'
import type { Lesson } from '../../story/lesson'

export type Quiz = ReturnType<typeof quizzesOf>[number]
export type Choices = (number | null)[]

export const quizzesOf = ({ world, record }: Lesson) => world.school.code.papers.quizzesOf(record)

/** What a student has entered on a paper, and what of it was handed in. */
export interface Sheet {
  choices: Choices
  handedIn: Choices[]
}

const sheets = memory(() => new Map<string, Sheet>())

export function sheetOf(lesson: Lesson, student: Person, quiz: Quiz): Sheet {
  const key = `${student.name} ${quiz.id}`
  const found = sheets(lesson).get(key) ?? { choices: quiz.paper.questions.map(() => null), handedIn: [] }
  sheets(lesson).set(key, found)
  return found
}

/** The papers that the teacher wanted to collect. */
export const collected = memory(() => new Set<Quiz>())

/** The paper that lies before a student. */
export const openQuiz = (lesson: Lesson, student: Person): Quiz | undefined => {
  const url = student.computer.isAsleep ? undefined : student.computer.pageIn('quiz')?.url
  return url ? quizzesOf(lesson).find(({ id }) => url.endsWith(`=${id}`)) : undefined
}

const idOf = ({ world }: Lesson, { name }: Person) =>
  [...world.school.service.worldOf(0)!.people.values()].find(one => one.name === name)!.id

/** What the service has, or undefined if the student has handed nothing in. */
export const countedScore = (lesson: Lesson, student: Person, { scores }: Quiz): number | undefined =>
  scores.get(idOf(lesson, student))

/** Out of 100. Polls have no right answer. */
export function scoreOf({ paper: { questions } }: Quiz, choices: Choices): number {
  const scored = questions.flatMap(({ answer }, n) => (answer === undefined ? [] : choices[n] === answer))
  return scored.length ? Math.round((100 * scored.filter(Boolean).length) / scored.length) : 0
}
