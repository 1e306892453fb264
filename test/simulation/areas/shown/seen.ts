import type { Person } from '../../people/person'
import { memory } from '../../story/area'
import type { Lesson } from '../../story/lesson'

interface Wishes {
  wanted?: Wish
  beforeExercise?: Wish
  /** The last wish for each title. */
  all: Map<string, Wish>
}

/** What the teacher wants the class to see. */
export const wishes = memory((): Wishes => ({ all: new Map() }))

const placesOfAll = memory(() => new Map<Person, Map<string, number>>())

/** The slide on which each document was left in this lesson. Each teacher's client knows its own. */
export function places(lesson: Lesson): Map<string, number> {
  const all = placesOfAll(lesson)
  const own = all.get(lesson.teacher) ?? new Map<string, number>()
  all.set(lesson.teacher, own)
  return own
}

export interface Wish {
  /** Of the document, or the exercise. */
  title: string
  since: number
  /** Whoever leaves the lesson, or whose page crashes, begins anew. */
  lessonPage: Element | undefined
}

export const lessonPage = (teacher: Person) => teacher.find('.teacher-index')

export const exerciseTitle = '纸笔随堂练'

const titleOf = (element?: Element) => element?.getAttribute('title') ?? undefined

/** The number on the slide of our own view that fills the screen. The blackboard covers it. */
export const fullSlide = (teacher: Person) =>
  teacher.find('.board-tools')
    ? undefined
    : Number(teacher.find('.page-number')?.textContent?.split('/')[0]) || undefined

/** The document in the window, by its title, and its slide. */
export function windowView(teacher: Person) {
  const title = titleOf(teacher.find('.view-header h1'))
  const active = teacher.find('.slide-list .active, .page-list .active')
  const slide = active && [...active.parentElement!.children].indexOf(active) + 1
  return title === undefined ? undefined : { title, slide }
}

/** Of our own view, in full screen or in the window. */
export const slideShown = (teacher: Person) => fullSlide(teacher) ?? windowView(teacher)?.slide

/** What the big button of the waiting room starts. */
export const waitingTitle = (teacher: Person) => titleOf(teacher.find('.status-column h2'))

/** What the service has told the class, while a show runs. */
export function classSees({ world, record }: Lesson) {
  const { presentation, settled } = world.school.code.show.showOf(record)
  return settled && { presentation: String(presentation), slide: settled.si }
}

/** The blackboard covers the slides, or did so until another page lay over it. */
export function isAtBoard({ world, record }: Lesson): boolean {
  const moves = ['newboard', 'boardnav', 'boardclose']
  const sent = world.school.service.journal
    .read()
    .flatMap(entry => (entry.kind === 'in' && entry.lessonId === record.id ? entry.message : []))
    .map(message => (message as { op: string }).op)
  return (sent.findLast(op => moves.includes(op)) ?? 'boardclose') !== 'boardclose'
}

/** What is on the projector, by its title. */
export function titleShown(lesson: Lesson): string | undefined {
  const { teacher } = lesson
  const { code } = lesson.world.school
  // Also below a dialog.
  if (teacher.find('button', '结束练习')) return exerciseTitle
  const own = waitingTitle(teacher) ?? windowView(teacher)?.title
  if (own !== undefined) return own
  // If PowerPoint has ended without a word, the class still sees its slide. So it does while the teacher chooses another
  // cloud document over the show.
  const isThere = teacher.computer.powerPoint ?? teacher.find('.page-number, .lesson-wps.over-media')
  const seen = isThere && classSees(lesson)
  return seen && code.presentations.presentationById(lesson.record, seen.presentation).title
}

/** Notes the slide that the teacher has turned to. What was shown until now may still be there while another opens. */
export function notePlace(lesson: Lesson): void {
  const { wanted } = wishes(lesson)
  const slide = fullSlide(lesson.teacher)
  if (!slide) return
  if (wanted && titleShown(lesson) === wanted.title) places(lesson).set(wanted.title, slide)
  else places(lesson).clear()
}
