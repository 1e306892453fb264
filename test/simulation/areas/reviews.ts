/*
 * Has the teacher start a mutual review of the newest short answer, and has students open, grade
 * and regrade the answers given to them. Submitted grades are kept in `grades` by student and
 * question, in hundredths of a point. The rules check that each student sees somebody else's
 * answer, that the score which counts is one the student may have given last, and that authors see
 * the right result. `tasksOf` links a student to the reviews in which they have something to
 * grade.
 */
import fc from 'fast-check'
import { ProblemType } from '@/shared/constants'
import type { Person } from '../people/person'
import { wish } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import { countedAnswer, pageOf, questionOn, questionsOf } from './answers/memory'

/** The last grade that each student has given, in hundredths, and those after it that a bad line may have held up. */
const grades = memory(() => new Map<string, (number | undefined)[]>())

const reviewPage = (student: Person) => student.find('.mutual-evaluation')
const scoreField = (student: Person) =>
  student.find<HTMLInputElement>('input[type=number]:not([disabled])', undefined, reviewPage(student))
const reviewCard = (student: Person) =>
  student.find('.popup, .timeline-item:not([aria-current=true])', /老师发起了互评/)
const who = fc.nat({ max: 1 })

/** The newest short answer, which can be reviewed once two students or groups have answered. */
function reviewable(lesson: Lesson) {
  const { problems, reviews } = lesson.world.school.code
  const question = questionsOf(lesson).findLast(
    ({ problem }) => problem.problemType === ProblemType.ShortAnswer,
  )
  // Only the newest short answer is considered. If it already has a review, older ones aren't
  // tried.
  if (!question || lesson.record.endedAt || reviews.reviewsOf(lesson.record).has(question.id))
    return undefined
  return problems.countedAnswers(question).length > 1 ? question : undefined
}

/** Of each review, what a student has to grade. */
function tasksOf({ world, record }: Lesson, student: Person) {
  return [...world.school.code.reviews.reviewsOf(record).values()].flatMap(review => {
    // Only those who have an answer of their own in the question are looked up for a task. The
    // student is matched by name, and the task is then found by the id.
    const author = [...review.sent.answers.values()].find(({ person }) => person.name === student.name)
    const task = author && review.tasks.get(author.person.id)
    return task ? [{ review, task }] : []
  })
}

const key = (student: Person, question: { id: string }) => `${student.name} ${question.id}`

/** Students grade each other's short answers. The questions are those of the area `answers`. */
export const reviews: Area = {
  actions: [
    action({
      says: 'the teacher has the students grade each other',
      weight: 100,
      can: reviewable,
      does: lesson =>
        lesson.world.school.control('review', {
          lessonId: lesson.record.id,
          problemId: reviewable(lesson)!.id,
        }),
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} opens the answer to grade`,
      choice: who,
      weight: 200,
      // The review must not be open yet, and no dialog may be in the way.
      can: ({ students }, n) => !students[n]!.modal && !reviewPage(students[n]!) && reviewCard(students[n]!),
      does: ({ students }, n) => students[n]!.click(reviewCard(students[n]!)!),
    }),
    action({
      says: ([n, points], { students }) => `${students[n]!.name} gives ${points} points`,
      choice: fc.tuple(who, fc.constantFrom('0', '1', '1.5', '2', '3')),
      weight: 200,
      can: (lesson, [n]) => {
        const student = lesson.students[n]!
        // The page stays for a while when the lesson is over.
        return !student.modal && scoreField(student) && tasksOf(lesson, student).length > 0
      },
      async does(lesson, [n, points]) {
        const student = lesson.students[n]!
        // With several reviews, the last one is taken to be the one on the page.
        const { review } = tasksOf(lesson, student).at(-1)!
        student.type(points, scoreField(student)!)
        // The score is read back from the field after this pause, not taken from `points`, because
        // the field may have changed it. A 1.5 that stays becomes 150.
        await lesson.world.pass(500)
        // The field allows no more than the question's full score.
        const score = Math.round(Number(scoreField(student)?.value) * 100)
        if (!student.control('提交', reviewPage(student))) return
        student.press('提交', reviewPage(student))
        await lesson.world.pass(500)
        // Whether to replace the earlier grade.
        if (student.modal && !(await student.pressInTurn('提交'))) return
        const place = key(student, review.sent)
        // A failure is told, and the field keeps the grade.
        const earlier =
          student.computer.line.state === 'good' ? [] : (grades(lesson).get(place) ?? [undefined])
        // On a good line the new grade replaces all earlier ones. Otherwise they stay possible:
        // after 150, a 200 given on a bad line leaves [150, 200], and with no grade before it
        // leaves [undefined, 200].
        grades(lesson).set(place, [...earlier, score])
        const isCounted = () => tasksOf(lesson, student).some(({ task }) => task.score === score)
        wish(lesson, student, `to give ${points} points`, isCounted)
      },
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} wants to grade again`,
      choice: who,
      weight: 20,
      can: ({ students }, n) =>
        !students[n]!.modal && students[n]!.control('重新打分', reviewPage(students[n]!)),
      does: ({ students }, n) => students[n]!.press('重新打分', reviewPage(students[n]!)),
    }),
  ],
  rules: [
    {
      says: "Everybody grades somebody else's answer, as it was sent",
      broken: lesson =>
        lesson.students
          .map(student => {
            // Students who have no such answer on their screen are skipped.
            const shown = student.find('.review-sheet .answer p')?.textContent
            if (shown === undefined) return undefined
            // Without the student's own answer among the candidates, being shown one's own text
            // breaks the rule, unless somebody else wrote the same. Only the part before the first
            // “ + ” is compared.
            const others = lesson.students.filter(one => one !== student)
            const isThere = tasksOf(lesson, student).some(({ review }) =>
              others.some(other => countedAnswer(review.sent, other)?.split(' + ')[0] === shown),
            )
            return !isThere && `${student.name} sees “${shown}”`
          })
          .find(Boolean),
    },
    {
      says: 'The last grade counts, and its author sees it',
      broken: lesson =>
        lesson.students
          .flatMap(student =>
            tasksOf(lesson, student).map(({ review, task }) => {
              // A student who has given no grade gets [undefined], so the task must have no score
              // either.
              const given = grades(lesson).get(key(student, review.sent)) ?? [undefined]
              return !given.includes(task.score) && `${student.name} gave ${given}, and ${task.score} counts`
            }),
          )
          .concat(lesson.students.map(student => seesWrongScore(lesson, student) ?? false))
          .find(Boolean),
    },
  ],
}

/**
 * Compares the score on an author's page with `peerScore`, and returns a message only if they
 * differ.
 */
function seesWrongScore(lesson: Lesson, student: Person): string | undefined {
  const page = pageOf(student)
  const question = questionOn(lesson, page)
  const shown = page?.querySelector('.score-box strong')?.textContent
  const { reviewsOf, peerScore } = lesson.world.school.code.reviews
  const review = question && reviewsOf(lesson.record).get(question.id)
  const answer =
    review && [...review.sent.answers.values()].find(({ person }) => person.name === student.name)
  // The -1 stands for having no answer to look up. Any negative score ends the check, as does a
  // page that isn't a short answer's or has no side panel.
  const score = answer ? peerScore(review, answer) : -1
  if (score < 0 || !page?.matches('.subjective-page') || !student.find('.side-panel')) return undefined
  // The page shows points and the score is in hundredths, so 150 must appear as 1.5. A missing
  // score box gives NaN, which equals nothing and is therefore reported.
  return Number(shown) === score / 100
    ? undefined
    : `${student.name} sees ${shown} points instead of ${score / 100}`
}
