/*
 * Holds three accounts of each paper against each other: the score the service counts, the sheet
 * on which the students' actions note every choice and hand-in, and what the pages of students and
 * teacher show. A rule gives a message when they disagree and something falsy when they agree or
 * there is nothing to compare. The rules about students go through `findWrong`, while the others
 * look at the lesson's papers directly.
 */
import type { Person } from '../../people/person'
import type { Rule } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { collected, countedScore, openQuiz, quizzesOf, scoreOf, sheetOf, type Quiz } from './memory'

/**
 * Pairs every student with every paper and gives the first complaint, prefixed with name and
 * title. `find(Boolean)` drops both `false` and `undefined`, so a check may end in a plain `&&`
 * chain.
 */
const findWrong = (lesson: Lesson, wrong: (student: Person, quiz: Quiz) => string | false | undefined) =>
  lesson.students
    .flatMap(student => quizzesOf(lesson).map(quiz => [student, quiz] as const))
    .map(([student, quiz]) => {
      const found = wrong(student, quiz)
      return found && `${student.name}, ${quiz.paper.title}: ${found}`
    })
    .find(Boolean)

/**
 * `scoreOf` gives 0 for such a paper whatever was chosen, so its score says nothing about the
 * answers.
 */
const isPoll = ({ paper }: Quiz) => paper.questions.every(({ answer }) => answer === undefined)

export const rules: Rule[] = [
  {
    says: 'What counts of a paper is what its student handed in',
    broken: lesson =>
      findWrong(lesson, (student, quiz) => {
        const score = countedScore(lesson, student, quiz)
        // Any earlier hand-in may be the one that counts, so all are allowed. With the right
        // answers 0 and 1, handing in `[0, null]` makes 50 possible. A score without any hand-in
        // matches nothing and is reported.
        const possible = sheetOf(lesson, student, quiz).handedIn.map(choices => scoreOf(quiz, choices))
        return score !== undefined && !possible.includes(score) && `${score} instead of ${possible}`
      }),
  },
  {
    says: 'The open paper shows what its student has entered, and whether it counts',
    broken: lesson =>
      findWrong(lesson, (student, quiz) => {
        const page = student.in('quiz')
        if (openQuiz(lesson, student) !== quiz) return undefined
        const score = countedScore(lesson, student, quiz)
        // The score is asked first, because a student who has one sees it even after the paper was
        // collected. The `$` keeps a score of 5 from passing where the page says 50.
        const expected =
          score !== undefined
            ? isPoll(quiz)
              ? /已交卷/
              : new RegExp(`得分 ${score}$`)
            : quiz.finishedAt
              ? /老师已收卷/
              : /开始答题|交卷$/
        if (!expected.test(page.sees)) return `“${page.sees}” instead of ${expected}`
        // The fields are reached through the hand-in button, so without it the list is empty and
        // the choices are not compared.
        const fields = [...(page.control('交卷')?.ownerDocument.querySelectorAll('fieldset') ?? [])]
        const seen = fields.map(field => [...field.querySelectorAll('input')].findIndex(one => one.checked))
        // `findIndex` gives -1 where nothing is checked, so an unanswered question has to be -1
        // here too: `[2, null]` becomes `2,-1`.
        const entered = sheetOf(lesson, student, quiz).choices.map(choice => choice ?? -1)
        return fields.length > 0 && `${seen}` !== `${entered}` && `${seen} instead of ${entered}`
      }),
  },
  {
    says: 'The students see which papers they have handed in',
    broken: lesson =>
      findWrong(lesson, (student, quiz) => {
        const card = student.find('.timeline-item', new RegExp(quiz.paper.title))
        const isDone = Boolean(card?.querySelector('.done'))
        const isCounted = countedScore(lesson, student, quiz) !== undefined
        return card && isDone !== isCounted && `“${card.textContent}” ${isDone ? 'is' : 'is not'} done`
      }),
  },
  {
    says: 'The results are those of all papers that were handed in',
    broken(lesson) {
      const { teacher } = lesson
      const quiz = quizzesOf(lesson).find(({ id }) => teacher.route === `/quizresult/${id}`)
      const rows = [...(teacher.find('.score-ring table')?.querySelectorAll('tbody tr') ?? [])]
      if (!quiz || teacher.modal) return undefined
      const isOver = quiz.finishedAt !== undefined
      // The collect button belongs to a paper that is still open. Both being true, or both false,
      // is the contradiction.
      if (teacher.find('.result-frame.full') && isOver === Boolean(teacher.control('收卷')))
        return `${quiz.paper.title} ${isOver ? 'is' : 'is not'} over`
      const scores = lesson.students.flatMap(student => countedScore(lesson, student, quiz) ?? [])
      if (!teacher.find('.result-frame.full') || isPoll(quiz)) return undefined
      // Each band ends below the start of the one before, and the first has no upper end, so 100
      // falls into it. Scores of 95, 80 and 60 give 1 / 3, 1 / 3, 0 / 3, 1 / 3, 0 / 3.
      const expected = [90, 80, 70, 60, 0].map((from, n, all) => {
        const to = all[n - 1] ?? Infinity
        return `${scores.filter(score => score >= from && score < to).length} / ${scores.length}`
      })
      const seen = rows.map(row => row.lastElementChild!.textContent)
      // Without any score the table must have no rows at all, rather than five rows of zeros.
      return `${seen}` !== `${scores.length ? expected : []}` && `${seen} instead of ${expected}`
    },
  },
  {
    says: 'Only the teacher collects a paper',
    broken(lesson) {
      const bad = quizzesOf(lesson).find(quiz => quiz.finishedAt && !collected(lesson).has(quiz))
      return bad && `${bad.paper.title} is over`
    },
  },
]
