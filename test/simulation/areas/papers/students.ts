/*
 * Takes a student from the announcement or the timeline to the open paper, then through beginning,
 * choosing and handing in. Each `can` looks for the button or card that the step needs, so the
 * page itself sets the order. Choices and hand-ins are also noted on the student's sheet, which
 * the rules later compare with the page and with the counted score.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { wish } from '../../people/wishes'
import { action } from '../../story/area'
import { countedScore, openQuiz, sheetOf } from './memory'

/**
 * An index into the lesson's students, so there have to be at least two of them.
 */
const who = fc.nat({ max: 1 })
/**
 * Each title that the teacher hands out contains one of these words. A paper without them would
 * not be found here.
 */
const title = /测验|问卷|定律|能量/

/**
 * The current item is left out, so a student turns to something else each time.
 */
const card = (student: Person, kind: 'paper' | 'slide') =>
  student.find('.timeline-item:not([aria-current=true])', kind === 'paper' ? title : /第\d+页/)

/** The students fill in papers. */
export const students = [
  action({
    says: (n, { students }) => `${students[n]!.name} opens the paper that is announced`,
    choice: who,
    weight: 200,
    can: ({ students }, n) => students[n]!.find('.popup', title),
    does: ({ students }, n) => students[n]!.click(students[n]!.find('.popup', title)!),
  }),
  action({
    says: ([n, kind], { students }) => `${students[n]!.name} turns to a ${kind} in the timeline`,
    choice: fc.tuple(who, fc.constantFrom('paper' as const, 'paper' as const, 'slide' as const)),
    weight: 25,
    // A folded timeline may hide the cards, so the button that unfolds it is enough here. Whether
    // there is a card is asked again after unfolding.
    can: ({ students }, [n, kind]) => students[n]!.control('展开') ?? card(students[n]!, kind),
    async does({ students, world }, [n, kind]) {
      const student = students[n]!
      if (student.control('展开')) student.press('展开')
      await world.pass(500)
      if (card(student, kind)) student.click(card(student, kind)!)
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} begins with the paper`,
    choice: who,
    weight: 200,
    can: ({ students }, n) => students[n]!.in('quiz').control('开始答题'),
    does: ({ students }, n) => students[n]!.in('quiz').press('开始答题'),
  }),
  action({
    // Questions are counted from 1 and options lettered: `from` 2 with options `[0, 2]` reads “3A,
    // 4C”.
    says: ([n, from, options], { students }) =>
      `${students[n]!.name} chooses ${options.map((option, i) => `${from + i + 1}${'ABC'[option]}`).join(', ')}`,
    choice: fc.tuple(who, fc.nat({ max: 7 }), fc.array(fc.nat({ max: 2 }), { minLength: 1, maxLength: 4 })),
    weight: 150,
    can: ({ students }, [n]) => students[n]!.in('quiz').control('交卷'),
    async does(lesson, [n, from, options]) {
      const student = lesson.students[n]!
      for (const [i, option] of options.entries()) {
        // Paper and page are looked up anew for each choice, since 1.5 s pass in between and
        // either may be gone. A question number beyond the end of the paper finds no field and
        // ends the action as well.
        const quiz = openQuiz(lesson, student)
        const page = student.in('quiz').control('交卷')?.ownerDocument
        const field = page?.querySelectorAll('fieldset')[from + i]?.querySelectorAll('input')[option]
        if (!quiz || !field) return
        student.in('quiz').click(field)
        // Noted right after the click, before any time passes, so that sheet and page agree
        // whenever a rule looks.
        sheetOf(lesson, student, quiz).choices[from + i] = option
        await lesson.world.pass(1500)
      }
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} hands the paper in`,
    choice: who,
    weight: 30,
    // `does` relies on this for its `!` after `openQuiz`.
    can: (lesson, n) =>
      openQuiz(lesson, lesson.students[n]!) && lesson.students[n]!.in('quiz').control('交卷'),
    does(lesson, n) {
      const student = lesson.students[n]!
      const quiz = openQuiz(lesson, student)!
      const sheet = sheetOf(lesson, student, quiz)
      // A copy, because later choices change the same array. It is stored before the press, so a
      // score can't arrive ahead of the hand-in that explains it.
      sheet.handedIn.push([...sheet.choices])
      student.in('quiz').press('交卷')
      // A paper that was collected, or a lesson that has ended, also settles the wish, as the
      // hand-in may then no longer count.
      const isDone = () =>
        countedScore(lesson, student, quiz) !== undefined || quiz.finishedAt || lesson.record.endedAt
      wish(lesson, student, 'the paper to be handed in', isDone)
    },
  }),
]
