/*
 * Compares what teacher and students see of groups and their answers with what the simulation and
 * the service hold. The first two rules rest on `countedOf`, which reduces a question's answers to
 * one for each group or lone student. The third takes the groupings from the service. All of them
 * pass over screens that don't show the part in question.
 */
import type { Rule } from '../../story/area'
import { attendsAsStudent } from '../../story/lesson'
import { groupOf, pageOf, questionOn, questionsOf, type Question } from '../answers/memory'

/**
 * A result that is a list, or that is missing, counts as empty text.
 */
const contentOf = ({ result }: Answer) => (Array.isArray(result) ? '' : (result?.content ?? ''))
type Answer = ReturnType<Question['answers']['get']> & object

/** A group's newest answer counts for all its members. Whoever has no group answers alone. */
function countedOf({ answers }: Question): Map<string, Answer> {
  // Oldest first, because a Map keeps the last value given for a key. If a group answers at 100
  // and again at 200, one entry is left, with the answer of 200.
  const all = [...answers.values()].sort((one, other) => one.submittedAt - other.submittedAt)
  return new Map(all.map(answer => [answer.team?.name ?? answer.person.name, answer]))
}

export const rules: Rule[] = [
  {
    says: 'The teacher sees the answer of each group or student, and sees it once',
    broken(lesson) {
      const { teacher } = lesson
      const [, id] = /subjectiveresult\/(\d+)/.exec(teacher.route) ?? []
      const question = questionsOf(lesson).find(one => one.id === id)
      if (!question || !teacher.find('.subjectiveresult')) return undefined
      const cards = [...teacher.find('.subjectiveresult')!.querySelectorAll('.answer-card')]
      const seen = cards.map(card => {
        const [name, text] = ['.name', '.content p'].map(part => card.querySelector(part)?.textContent ?? '')
        return `${name}: ${text}`
      })
      const counted = [...countedOf(question)].map(([name, answer]) => `${name}: ${contentOf(answer)}`)
      // The order of the cards doesn't matter, so both lists are sorted. A card shown twice still
      // makes a difference, as `seen` keeps duplicates.
      return (
        seen.sort().join('\n') !== counted.sort().join('\n') &&
        `${seen.join(', ')} is on the screen, and ${counted.join(', ')} counts`
      )
    },
  },
  {
    says: 'Whoever answers for a group sees that group and its answer',
    broken: lesson =>
      lesson.students
        .map(student => {
          const page = pageOf(student)
          const question = questionOn(lesson, page)
          if (!page || !question?.group || !student.find('.side-panel')) return undefined
          const group = groupOf(lesson, question, student)
          const shown = page.querySelector('.team-box b')?.textContent
          // Whoever has no group must see no group's name: both sides are undefined then, and
          // agree.
          if (shown !== group?.name) return `${student.name} is in ${group?.name}, and sees ${shown}`
          const answer = page.querySelector('.sent p')?.textContent
          const counted = group && countedOf(question).get(group.name)
          // Nothing to compare until the page shows a sent answer and the group has one that
          // counts.
          if (answer === undefined || !counted || answer === contentOf(counted)) return undefined
          return `${student.name} sees “${answer}”, and “${contentOf(counted)}” counts for ${group.name}`
        })
        .find(Boolean),
  },
  {
    says: 'Everybody has a card of each grouping, and none of one that was cancelled',
    broken: lesson =>
      lesson.students
        .filter(student => attendsAsStudent(lesson, student) && student.route.startsWith('/student/'))
        .map(student => {
          const timeline = student.find('.card-timeline')
          if (!timeline) return undefined
          // One flag for each grouping card, reversed because the timeline runs opposite to the
          // service's list. If a student is in a group of the first grouping but not of the
          // second, the cards read false, true from the top, and both sides become “true,false”.
          // The joined text thus compares number, order and state at once.
          const cards = [...timeline.querySelectorAll('.timeline-item')]
            .filter(card => /(随机|自由)分组/.test(card.textContent))
            .map(card => Boolean(card.querySelector('.done')))
            .reverse()
          const groupings = lesson.world.school.code.groups
            .groupingsOf(lesson.record)
            .filter(({ deleted }) => !deleted)
            .map(({ group }) => Boolean(groupOf(lesson, { group }, student)))
          return `${cards}` !== `${groupings}` && `${student.name} sees ${cards} instead of ${groupings}`
        })
        .find(Boolean),
  },
]
