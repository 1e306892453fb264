import type { Person } from '../../people/person'
import { memory } from '../../story/area'
import type { Lesson } from '../../story/lesson'

export type Question = ReturnType<typeof questionsOf>[number]

/** An answer that somebody has sent off, as they remember it. */
export interface Given {
  student: Person
  question: Question
  text: string
  picture?: string
  at: number
  /** Surely: the computers' clocks differ by up to a second. */
  inTime: boolean
  /** Somebody of the group had answered before, and the student has decided that this one counts. */
  replaces?: boolean
}

export const margin = 2000

export const given = memory((): Given[] => [])

/** The pictures that students have put into their answers, by question. */
export const attached = memory(() => new Map<string, string>())
export const slotOf = (student: Person, { id }: Question) => `${student.name} ${id}`

const pictureOf = ({ world, record }: Lesson, id: string) =>
  world.school.code.presentations.findSlide(record, id)?.slide.cover

/**
 * All exercises on paper look the same. As soon as there is a second one, nobody could say which is meant. Nor could they
 * of a slide whose picture PowerPoint could not upload.
 */
export function questionsOf(lesson: Lesson) {
  const all = [...lesson.world.school.code.problems.sentProblemsOf(lesson.record).values()]
  const pictures = all.map(({ id }) => pictureOf(lesson, id))
  return all.filter(
    (_, n) => pictures[n] && pictures.indexOf(pictures[n]) === pictures.lastIndexOf(pictures[n]),
  )
}

/** The question whose slide is there, as on an open page or a card of the timeline. */
export function questionOn(lesson: Lesson, place?: Element): Question | undefined {
  const picture = place?.querySelector('img')?.src
  return questionsOf(lesson).find(({ id }) => pictureOf(lesson, id) === picture)
}

export const pageOf = (student: Person) => student.find('.exercise-page, .blanks-page, .subjective-page')

export const endOf = ({ dt, limit, collectedAt }: Question) =>
  collectedAt ?? (limit === -1 ? Infinity : dt + limit * 1000)

/** What is on the open page: the chosen options or the texts. */
export function textOn(page: Element): string {
  const options = [...page.querySelectorAll('[aria-pressed=true]')].map(({ textContent }) =>
    textContent.trim(),
  )
  const texts = [...page.querySelectorAll('textarea')].map(({ value }) => value.trim())
  return [...options, ...(texts.some(Boolean) ? texts : [])].join('|')
}

/** The answer that the service has. */
export function countedAnswer({ answers }: Question, student: Person): string | undefined {
  const result = [...answers.values()].find(({ person }) => person.name === student.name)?.result
  if (!result || Array.isArray(result)) return result?.join('|')
  return described(result.content, /drawing\d+\.png$/.exec(result.pics[0]?.pic ?? '')?.[0])
}

/** The student's, if the question went to groups. */
export function groupOf({ world }: Lesson, { group }: Pick<Question, 'group'>, { name }: Person) {
  const { people } = world.school.service.worldOf(0)!
  return group?.teams.find(({ members }) => members.some(id => people.get(id)!.name === name))
}

/** Somebody else of the group has answered. Whoever is later decides whose answer counts. */
export function hasRival(lesson: Lesson, question: Question, student: Person): boolean {
  const group = groupOf(lesson, question, student)
  return [...question.answers.values()].some(
    ({ person, team }) => team && team === group && person.name !== student.name,
  )
}

export const described = (text: string, picture?: string) => [text, picture].filter(Boolean).join(' + ')
