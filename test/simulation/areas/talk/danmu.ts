/*
 * Lets two students write and send danmu while the teacher opens the panel and turns danmu on and
 * off. What the students remember is kept in `written`, and the rules compare it, the service's
 * record and the screens with one another. Writing and sending are separate actions, linked by the
 * text in the field: writing adds an entry, and sending finds it again by that text. Danmu that
 * fly at the wrong time are noted by the action itself, since the rule could not see them
 * afterwards.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, memory, type Area } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { happen, moments } from './bad-moment'

interface Written {
  text: string
  /** The field was emptied. */
  isSent: boolean
  /** How often the student has pressed the button. */
  attempts: number
}

/** What students have written, as they remember it. No two are the same. */
const written = memory(() => ({
  texts: [] as Written[],
  /** What was wrong in the moment of an action. */
  wrong: '',
}))

const who = fc.nat({ max: 1 })
const panel = (person: Person) => person.find('.lesson-danmus')
/**
 * Looks within the panel, so that a button of the same name elsewhere on the page isn't taken for
 * this one.
 */
const retry = (person: Person) => panel(person) && person.control('重试', panel(person))
const field = (person: Person) => person.find<HTMLInputElement>('.send-box input')
const overlays = ({ computer }: Person) =>
  computer.openPages.filter(({ window }) => window.location.hash.startsWith('#/danmulive'))
/**
 * Each overlay is a page of its own with its own document, so the texts are gathered from all of
 * them.
 */
const flying = (teacher: Person) =>
  overlays(teacher).flatMap(({ window }) =>
    [...window.document.querySelectorAll('.stage > div')].map(({ textContent }) => textContent!),
  )
const isMinimized = ({ computer }: Person) =>
  computer.electron.shell.BrowserWindow.getAllWindows()[0]?.isMinimized()
/**
 * Needs an open panel and throws without one. It returns a new array, which the last rule may
 * therefore sort in place.
 */
const listed = (person: Person) =>
  [...panel(person)!.querySelectorAll('.bubbles li')].map(({ textContent }) => textContent!.trim())
/** Whoever sees it in the list doesn't send it again. */
const hasUnsent = (student: Person) => {
  // An empty field has nothing unsent, and neither has one whose text is in the list already.
  const text = field(student)?.value
  return text && !listed(student).includes(text)
}
const recordOf = ({ world, record }: Lesson) => world.school.code.danmu.danmuOf(record)

export const danmu: Area = {
  actions: [
    action({
      says: 'the teacher opens the danmu panel',
      weight: 15,
      can: ({ teacher }) => teacher.control('课堂互动') && !panel(teacher),
      does: ({ teacher }) => teacher.pressInTurn('课堂互动', '弹幕'),
    }),
    action({
      says: 'the teacher closes the danmu panel',
      weight: 2,
      can: ({ teacher }) => panel(teacher) && teacher.control('关闭', panel(teacher)),
      does: ({ teacher }) => teacher.press('关闭', panel(teacher)),
    }),
    action({
      says: (_, { teacher }) => `the teacher presses “${teacher.control(/^弹幕已/)!.textContent!.trim()}”`,
      weight: 10,
      can: ({ teacher }) => teacher.control(/^弹幕已/),
      async does(lesson) {
        const { teacher, world } = lesson
        teacher.press(/^弹幕已/)
        await world.pass(2000)
        // Whatever still flies two seconds after the press counts, if the button then says that
        // danmu are off. `||=` keeps the first finding.
        if (teacher.control('弹幕已关闭') && flying(teacher).length > 0)
          written(lesson).wrong ||= `${flying(teacher)} fly though danmu are off`
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} has the list of danmu read again`,
      choice: fc.nat({ max: 11 }),
      weight: 100,
      can: ({ someone }, n) => retry(someone(n)),
      does: ({ someone }, n) => someone(n).click(retry(someone(n))!),
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} writes a danmu`,
      choice: who,
      weight: 20,
      can: ({ students }, n) => field(students[n]!) && !hasUnsent(students[n]!),
      does(lesson, n) {
        const { texts } = written(lesson)
        // Entries are added and never removed, so the numbers don't repeat: after 第1条弹幕 comes
        // 第2条弹幕. The rules tell danmu apart by their text alone.
        const text = `第${texts.length + 1}条弹幕`
        texts.push({ text, isSent: false, attempts: 0 })
        lesson.students[n]!.type(text, field(lesson.students[n]!)!)
      },
    }),
    action({
      says: ([n, { line }], { students }) =>
        `${students[n]!.name} sends “${field(students[n]!)!.value}” over a ${line} line`,
      choice: fc.tuple(who, moments),
      weight: 150,
      can: (lesson, [n]) => {
        const student = lesson.students[n]!
        // Perhaps the student still sits in the lesson before this one.
        const isOfThis = written(lesson).texts.some(({ text }) => text === field(student)?.value)
        return isOfThis && hasUnsent(student) && student.control('发送')
      },
      async does(lesson, [n, moment]) {
        const input = field(lesson.students[n]!)!
        // Looked up before the press, because a successful sending empties the field.
        const sent = written(lesson).texts.find(({ text }) => text === input.value)!
        // Counted even if the sending fails, as the service may have got the message all the same.
        sent.attempts++
        // The line changes before the press, so that this very message meets it.
        happen(lesson.students[n]!, moment)
        lesson.students[n]!.press('发送')
        await lesson.world.pass(1000)
        // If the field is emptied only after this second, the entry stays unsent, and the rule
        // then merely limits the number of copies.
        sent.isSent = input.value === ''
      },
    }),
  ],
  rules: [
    {
      says: 'Every danmu that a student has sent is there once',
      // After two attempts, two copies are accepted and three are not. One marked as sent needs at
      // least one copy, while an unsent one may have none.
      broken(lesson) {
        const there = recordOf(lesson).sent.map(({ message }) => message)
        const bad = written(lesson).texts.find(({ text, isSent, attempts }) => {
          const count = there.filter(message => message === text).length
          // Nothing tells whose a danmu is, so one whose reply was lost may be there already when it is sent again.
          return count > attempts || (isSent && count === 0)
        })
        return bad && `${bad.text} is not among ${there}, or there twice`
      },
    },
    {
      says: 'No danmu fly while they are off',
      broken: lesson => written(lesson).wrong,
    },
    {
      says: 'Everybody agrees on whether danmu are on',
      broken(lesson) {
        const { teacher, students } = lesson
        const { enabled } = recordOf(lesson)
        // Where neither button is in sight, the service's own answer is taken, so that the
        // comparison below finds no difference.
        const isOn = teacher.control('弹幕已开启') ? true : teacher.control('弹幕已关闭') ? false : enabled
        if (isOn !== enabled) return `the teacher sees ${isOn}, the service says ${enabled}`
        // After PowerPoint's show the lesson's window is minimised, and they would fly over the bare desktop.
        if (teacher.isTeaching && !isMinimized(teacher) && overlays(teacher).length !== Number(enabled))
          return `danmu are ${enabled}, and ${overlays(teacher).length} windows are open for them`
        // Whoever isn't on a student's page is left out. The others must have the button exactly
        // while danmu are on.
        const other = students.find(
          student =>
            student.route.startsWith('/student') && Boolean(student.find('button', '弹幕')) !== enabled,
        )
        return other && `${other.name} does not see that they are ${enabled}`
      },
    },
    {
      says: 'The list of danmu has each once',
      broken(lesson) {
        const there = recordOf(lesson).sent.map(({ message }) => message)
        for (const person of lesson.people.filter(panel)) {
          // It says that it could not be read.
          if (retry(person)) continue
          const list = listed(person)
          // With 30 danmu and a list of 12, the last 20 are expected, so the list is too short. A
          // list of 25 must be the last 25, and with 5 danmu all 5 are due. A repeated entry
          // lengthens the list and so shows up as a difference.
          const expected = there.slice(-Math.max(list.length, Math.min(there.length, 20)))
          // What was missed during an outage may be among newer ones.
          if (list.sort().join() !== expected.sort().join())
            return `${person.name} sees ${list} instead of ${expected}`
        }
        return undefined
      },
    },
  ],
}
