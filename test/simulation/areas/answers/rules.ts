/*
 * Checks the answers to a lesson's questions against each other: what the students sent, which
 * answer counts, and what the pages of students and teacher show of it. A rule yields something
 * falsy while it holds, otherwise a sentence that tells what differs. The first three go through
 * the students who are in a lesson and stop at the first difference; the last compares a number on
 * the teacher's result page with the answers that the question holds.
 */
import type { Person } from '../../people/person'
import type { Rule } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import {
  countedAnswer,
  described,
  endOf,
  given,
  hasRival,
  pageOf,
  questionOn,
  questionsOf,
  textOn,
  type Question,
} from './memory'

/** Answers of a student who has not come back wait on that computer. */
const presentStudents = ({ students }: Lesson) =>
  students.filter(({ route }) => route.startsWith('/student/'))

/** The first thing that is wrong with an answer. */
const findWrong = (
  lesson: Lesson,
  wrong: (student: Person, question: Question) => string | false | undefined,
) =>
  presentStudents(lesson)
    .flatMap(student => questionsOf(lesson).map(question => [student, question] as const))
    .map(([student, question]) => {
      const found = wrong(student, question)
      return found && `${student.name}, slide ${question.id}: ${found}`
    })
    .find(Boolean)

export const rules: Rule[] = [
  {
    says: 'The last answer that was sent in time counts, and none that nobody sent',
    broken: lesson =>
      findWrong(lesson, (student, question) => {
        const own = given(lesson).filter(one => one.student === student && one.question === question)
        // This is -1 if nothing was sent in time. Then `own[last]` below is undefined, and the
        // slice keeps everything from 0 on.
        const last = own.findLastIndex(({ inTime }) => inTime)
        // What came after the last one in time may count or not, but nothing before it may. With
        // in time, in time, late, `last` is 1, and the second and the third are possible.
        const possible = own.slice(Math.max(last, 0)).map(({ text, picture }) => described(text, picture))
        const counted = countedAnswer(question, student)
        const isUndecided = !own[last]?.replaces && hasRival(lesson, question, student)
        // If nothing counts, that is right when nothing was in time or a rival leaves it open. If
        // something counts though nothing was sent, the empty list refuses it.
        const isRight = counted === undefined ? last < 0 || isUndecided : possible.includes(counted)
        return !isRight && `“${possible}” was sent, “${counted}” counts`
      }),
  },
  {
    says: 'The students see which answers count',
    broken: lesson =>
      presentStudents(lesson)
        .flatMap(student => {
          const cards = [...(student.find('.card-timeline')?.querySelectorAll('.timeline-item') ?? [])]
          return cards.map(card => {
            const question = questionOn(lesson, card)
            const isDone = !card.textContent.includes('未完成')
            const counted = question && countedAnswer(question, student)
            // A card that belongs to no question is passed over.
            return (
              question &&
              isDone !== (counted !== undefined) &&
              `${student.name} sees “${card.textContent}”, and “${counted}” counts`
            )
          })
        })
        .find(Boolean),
  },
  {
    says: 'The open question shows its state and the answer that counts',
    broken: lesson =>
      presentStudents(lesson)
        .map(student => {
          const page = pageOf(student)
          const question = questionOn(lesson, page)
          const clock = page?.querySelector('[role=timer]')?.textContent.trim()
          if (!page || !question || clock === undefined) return undefined
          const counted = countedAnswer(question, student)
          const now = lesson.world.clock.now()
          // The order matters: an answer that counts is shown as done even after the time is over,
          // and a limit of -1 is looked at only while the question still runs.
          const expected =
            counted !== undefined
              ? /已完成/
              : now >= endOf(question)
                ? /作答时间结束/
                : question.limit === -1
                  ? /随时结束/
                  : /倒计时/
          if (!expected.test(clock)) return `${student.name} sees “${clock}” instead of ${expected}`
          const shown = textOn(page)
          // The text is compared on exercise pages alone; elsewhere the state of the clock is all
          // that is checked.
          const isOther = counted !== undefined && page.matches('.exercise-page') && shown !== counted
          return isOther && `${student.name} sees “${shown}”, and “${counted}” counts`
        })
        .find(Boolean),
  },
  {
    says: 'The teacher sees how many have answered',
    broken(lesson) {
      const { teacher } = lesson
      // On another page there is no match, so `id` and `question` stay undefined and the rule has
      // nothing to say.
      const [, id] = /result\/(\d+)/.exec(teacher.route) ?? []
      const question = questionsOf(lesson).find(one => one.id === id)
      const [, shown] = /已提交[:：]? ?(\d+)/.exec(teacher.sees) ?? []
      const count = question?.answers.size
      // Without the check for undefined, a page that shows no number would give NaN, which differs
      // from every count.
      return question && shown !== undefined && Number(shown) !== count && `${shown} are shown, ${count} have`
    },
  },
]
