/*
 * Has the teacher open short answers, turn them and send some to the class, and has students read
 * them. Just before she confirms, the text of the open answer is kept in `published`. The rules
 * compare this with the share entries on the lesson's timeline, and those entries with the text on
 * the students' screens.
 */
import fc from 'fast-check'
import type { Person } from '../people/person'
import { wish } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'

const who = fc.nat({ max: 1 })

/** What the teacher has read as she sent an answer to the class: its author or group, and mostly its text. */
const published = memory((): string[] => [])

/** The answers that the class can read. */
function sharedAnswers({ world, record }: Lesson) {
  const { timeline, problems } = world.school.code
  // Entries of other kinds are skipped. The answer is found by its `index` within the question, so
  // `spid` is turned into a number and `pid` into the text that serves as key. Both must exist, or
  // reading the result throws.
  return timeline.timelineOf(record).flatMap(entry => {
    if (entry.type !== 'share' || entry.cat !== 'subjective') return []
    const answers = problems.sentProblemsOf(record).get(String(entry.pid))!.answers.values()
    const answer = [...answers].find(({ index }) => index === Number(entry.spid))!
    const { content = '' } = answer.result as { content?: string }
    return { author: answer.team?.name ?? answer.person.name, content }
  })
}

const detail = (teacher: Person) => teacher.find('.subjective-detail')
/** Posts that were sent to the class look the same. */
const sheet = (student: Person) =>
  student.route.startsWith('/student/subjective_share/') ? student.find('.shared-sheet .body') : undefined

/** Short answers that the teacher sends to the class. Questions and answers are those of the area `answers`. */
export const publishedResults: Area = {
  actions: [
    action({
      says: nth => `the teacher reads the short answer ${nth + 1}`,
      choice: fc.nat({ max: 2 }),
      weight: 200,
      // `nth` counts from 0 and the selector from 1, so 0 stands for `:nth-of-type(1)`.
      can: ({ teacher }, nth) => teacher.find(`.answer-card:nth-of-type(${nth + 1})`),
      does: ({ teacher }, nth) => teacher.click(teacher.find(`.answer-card:nth-of-type(${nth + 1})`)!),
    }),
    action({
      says: button => `the teacher turns the short answers: ${button}`,
      choice: fc.constantFrom('下一个', '上一个'),
      weight: 40,
      can: ({ teacher }, button) => detail(teacher) && teacher.control(button, detail(teacher)),
      does: ({ teacher }, button) => teacher.press(button, detail(teacher)),
    }),
    action({
      says: answer => `the teacher wants to send the short answer to the class, and presses ${answer}`,
      choice: fc.constantFrom('确认', '确认', '确认', '返回'),
      weight: 150,
      can: ({ teacher }) => detail(teacher) && teacher.control('发送全班', detail(teacher)),
      async does(lesson, answer) {
        const { teacher, world } = lesson
        teacher.press('发送全班', detail(teacher))
        await world.pass(700)
        const page = detail(teacher)
        // The detail may have closed during the wait, or may not offer this button. Then nothing
        // is pressed or noted.
        if (!page || !teacher.control(answer, page)) return
        if (answer === '确认') {
          // Noted before the press, while the text is still on the page, so that the rule knows
          // the author by the time the answer is shared. With 返回 nothing is noted.
          published(lesson).push(teacher.textOf(page))
          // Counts as sent when the detail is closed or no longer offers to send.
          const isSent = () => !detail(teacher) || !teacher.control('发送全班', detail(teacher))
          wish(lesson, teacher, 'the class to have the answer', isSent)
        }
        teacher.press(answer, page)
      },
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} reads the answer that the teacher has sent`,
      choice: who,
      weight: 200,
      can: ({ students }, n) => students[n]!.find('.popup', /分享了一份答案/),
      does: ({ students }, n) => students[n]!.click(students[n]!.find('.popup', /分享了一份答案/)!),
    }),
  ],
  rules: [
    {
      says: 'The class can read the answers that the teacher has sent, and no others',
      broken(lesson) {
        // Works in one direction only: each shared author must occur in some text that she
        // confirmed. A confirmed answer that hasn't been shared breaks nothing here.
        const foreign = sharedAnswers(lesson).find(
          ({ author }) => !published(lesson).some(seen => seen.includes(author)),
        )
        return foreign && `that of ${foreign.author}, and she sent ${published(lesson).join(' / ')}`
      },
    },
    {
      says: 'Students read an answer as it was sent to the class',
      broken(lesson) {
        const contents = sharedAnswers(lesson).map(({ content }) => content)
        const wrong = lesson.students.find(student => {
          // Students who aren't on a page with a shared answer give undefined and are passed over.
          const text = sheet(student) && student.textOf(sheet(student)!)
          return text !== undefined && !contents.includes(text)
        })
        return wrong && `${wrong.name} reads “${wrong.textOf(sheet(wrong)!)}” instead of one of ${contents}`
      },
    },
  ],
}
