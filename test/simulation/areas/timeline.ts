import type { TimelineEntry } from '@/shared/records/timeline'
import type { Person } from '../people/person'
import type { Area } from '../story/area'
import { attendsAsStudent, type Lesson } from '../story/lesson'

/** What is on a student's cards, oldest first. The list may be folded. */
function cardsOf({ computer }: Person): string[] {
  const items = computer.page!.window.document.querySelectorAll('.card-timeline li')
  return [...items].reverse().map(item => item.querySelector('.message, .label, .text')!.textContent.trim())
}

const isDeleted = ({ world, record }: Lesson, entry: TimelineEntry) =>
  entry.type === 'problem' && !world.school.code.presentations.findSlide(record, entry.prob)

/** Students in a meeting aren't told that a live begins or ends. The history has it. */
function isLiveInMeeting(entry: TimelineEntry, n: number, entries: TimelineEntry[]): boolean {
  const codeOf = (one?: TimelineEntry) => (one?.type === 'event' && one.code) || ''
  const isMeeting = (one: TimelineEntry) => codeOf(one).startsWith('INTERACTIVE_')
  return codeOf(entry).startsWith('LIVE_') && codeOf(entries.slice(0, n).findLast(isMeeting)).endsWith('_ON')
}

/** A pattern for the cards that the service's history makes. */
function expectedOf(lesson: Lesson): string {
  const { world, record } = lesson
  const { code } = world.school
  const entries = code.timeline.timelineOf(record)
  const named = new Set<string>()
  const once = (kind: string, id: unknown) => !named.has(`${kind} ${id}`) && named.add(`${kind} ${id}`)
  const card = (text: string) => `${text.replace(/[^\p{L}\d\s]/gu, '.')}\n`

  function cardOf(entry: TimelineEntry, n: number): string {
    switch (entry.type) {
      case 'event':
        return isLiveInMeeting(entry, n, entries) ? `(${card(entry.title)})?` : card(entry.title)
      case 'slide': {
        const hasCard = (one: TimelineEntry) => {
          const slide = one.type === 'slide' && code.presentations.findSlide(record, one.sid)?.slide
          return slide && slide.cover && !slide.problem
        }
        if (!hasCard(entry)) return ''
        const near = [entries.slice(0, n).findLast(hasCard), entries.slice(n + 1).find(hasCard)]
        const isSame = (one?: TimelineEntry) => one?.type === 'slide' && one.sid === entry.sid
        // The steps of a slide can share a card, and one that gets another number while it is shown keeps its card.
        const numbers = entries.flatMap(one => (one.type === 'slide' && isSame(one) ? one.si : []))
        const mayShare = entry.total > 0 || near.some(isSame)
        return mayShare ? `(第(${numbers.join('|')})页\n)?` : card(`第${entry.si}页`)
      }
      case 'problem':
        if (!once('problem', entry.prob)) return ''
        // One whose slide was deleted is kept by those who knew it. The service tells nobody else of it.
        return isDeleted(lesson, entry) ? `(第${entry.si}页\n)?` : card(`第${entry.si}页`)
      case 'quiz':
        return once('quiz', entry.quiz) ? card(entry.title) : ''
      case 'board':
        return entry.action === 'new' && once('board', entry.boardid) ? card('板书') : ''
      case 'draw':
        return ''
      default:
        return '(.+\n)?'
    }
  }
  return entries.map(cardOf).join('')
}

/** The students' list of activities. */
export const timeline: Area = {
  actions: [],
  rules: [
    {
      says: 'The students have a card for everything that has happened, in its order',
      broken(lesson) {
        const expected = expectedOf(lesson)
        const lists = lesson.students
          .filter(student => attendsAsStudent(lesson, student))
          .map(student => ({ student, cards: cardsOf(student) }))
        const wrong = lists.find(({ cards }) => !new RegExp(`^${expected}$`).test(`${cards.join('\n')}\n`))
        if (wrong)
          return `${wrong.student.name} has ${wrong.cards.join(' / ')} instead of ${expected.replaceAll('\n', ' / ')}`
        const { timeline } = lesson.world.school.code
        const entries = timeline.timelineOf(lesson.record)
        if (entries.some(entry => isDeleted(lesson, entry)) || entries.some(isLiveInMeeting)) return undefined
        const [one, other] = lists.map(({ cards }) => cards.join(' / '))
        return one && other && one !== other && `one student has ${one}, another ${other}`
      },
    },
  ],
}
