/*
 * Lets a simulated teacher send and collect questions while two students choose options and send
 * them, then compares what the students remember with what the service counts. The lesson's
 * `given` list links the two: sending adds an entry, and `readRefusal` marks it once the student
 * has read that it came too late. The rule leaves marked entries out. An action's `does` relies on
 * the controls that its `can` has found.
 */
import fc from 'fast-check'
import type { Person } from '../people/person'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'

interface Given {
  student: Person
  options: string
  /** The student has read that it doesn't count, as the answers had been collected before it was sent. */
  isRefused?: boolean
}

/** What students have sent off, as they remember it. */
const given = memory((): Given[] => [])

const options = 'ABCD'.split('')
/**
 * Filtering keeps the order of `options`, so pressing C and then A still gives “AC”.
 */
const chosen = (student: Person) =>
  options.filter(option => student.find('button[aria-pressed=true]', option)).join('')

/**
 * `dt` is in milliseconds and `limit` in seconds: sent at 10,000 with a limit of 30, a question is
 * over at 40,000. Without a positive limit only collecting ends it. If nothing has been sent, this
 * is true.
 */
const isOver = ({ world, record }: Lesson) => {
  const { sentProblemsOf } = world.school.code.problems
  return [...sentProblemsOf(record).values()].every(
    ({ dt, limit, collectedAt }) => collectedAt || (limit > 0 && dt + limit * 1000 <= world.clock.now()),
  )
}

/** A message about it stays for ten seconds. */
function readRefusal(lesson: Lesson, answer: Given): void {
  answer.isRefused = /答案未计入/.test(answer.student.sees)
  // Looking every four seconds can't miss a message that stays for ten. It goes on until the
  // message is seen.
  if (!answer.isRefused) lesson.world.clock.after(4000, () => readRefusal(lesson, answer))
}

/** Questions, and the students' answers. */
export const answers: Area = {
  actions: [
    action({
      says: limit => `the teacher sends the question (${limit})`,
      choice: fc.constantFrom('不限时', '30 秒', '1 分钟'),
      weight: 150,
      can: ({ teacher }) => teacher.control('发送题目'),
      async does({ teacher, world }, limit) {
        teacher.press('发送题目')
        await world.pass(800)
        // If the limit isn't on offer, the action ends without sending anything.
        if (!teacher.control(limit)) return
        teacher.press(limit)
        await world.pass(300)
        if (teacher.control('发送')) teacher.press('发送')
      },
    }),
    action({
      says: 'the teacher collects the answers',
      weight: 30,
      can: ({ teacher }) => teacher.control('收题'),
      does: ({ teacher }) => teacher.press('收题'),
    }),
    action({
      says: ([n, option], { students }) => `${students[n]!.name} presses ${option}`,
      choice: fc.tuple(fc.nat({ max: 1 }), fc.constantFrom(...options)),
      weight: 150,
      can: ({ students }, [n, option]) => students[n]!.control(option),
      does: ({ students }, [n, option]) => students[n]!.press(option),
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} sends ${chosen(students[n]!)}`,
      choice: fc.nat({ max: 1 }),
      weight: 150,
      can: ({ students }, n) => chosen(students[n]!) && students[n]!.control('提交答案'),
      does(lesson, n) {
        const student = lesson.students[n]!
        // Taken before the press, so that later changes on the page don't alter what is
        // remembered.
        const answer = { student, options: chosen(student) }
        given(lesson).push(answer)
        // The student's page hears of the end a moment later.
        if (isOver(lesson)) readRefusal(lesson, answer)
        student.press('提交答案')
      },
    }),
  ],
  rules: [
    {
      says: 'Every answer that was sent in time counts',
      broken(lesson) {
        const { sentProblemsOf } = lesson.world.school.code.problems
        // A result may be one value or a list, and `[result].flat()` makes a list of either.
        const counted = [...sentProblemsOf(lesson.record).values()].flatMap(sent =>
          [...sent.answers.values()].map(
            ({ person, result }) => `${person.name} ${[result].flat().join('')}`,
          ),
        )
        const expected = given(lesson)
          .filter(({ isRefused }) => !isRefused)
          .map(({ student, options }) => `${student.name} ${options}`)
        // Both lists are sorted because they were gathered in different orders. Duplicates stay,
        // so an answer that counts twice is noticed too.
        return counted.sort().join() !== expected.sort().join() && `${expected} were sent, ${counted} count`
      },
    },
  ],
}
