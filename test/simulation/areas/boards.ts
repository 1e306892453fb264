import type { TimelineEntry } from '@/shared/records/timeline'
import fc from 'fast-check'
import { linesOn } from '../page/canvas'
import type { Person } from '../people/person'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import { titleShown, wishes } from './shown/seen'

interface Line {
  /** No two lines have the same. */
  height: number
  /** Whose it is, with its number there. Empty as long as there is none. */
  board: string
}

/** What the teacher has written, and not wiped since. */
const written = memory(() => ({
  lines: [] as Line[],
  count: 0,
  /** Who has opened the board last. */
  writer: undefined as Person | undefined,
  /** When each student has opened its announcement. */
  readers: new Map<Person, number>(),
}))

const board = (person: Person) => person.find<HTMLCanvasElement>('.lesson-board canvas')
/** Whoever watches the lesson has another. */
const ownBoard = (teacher: Person) => (teacher.isTeaching ? board(teacher) : undefined)
/** Each teacher has boards of their own on each computer. */
function nameOf(teacher: Person): string {
  const number = Number(teacher.find('.board-tools .page-number')!.textContent!.split('/')[0])
  return number ? `${teacher.name} ${number} on ${teacher.computer.options.name}` : ''
}
const sorted = (heights: Iterable<number>) => [...heights].sort((a, b) => a - b).join()

/** A slide with a question shows nothing until that is sent. */
function hasSlideToShow({ world, record }: Lesson): boolean {
  const { timeline, presentations } = world.school.code
  return timeline
    .timelineOf(record)
    .some(
      entry =>
        entry.type === 'problem' ||
        (entry.type === 'slide' && !presentations.findSlide(record, entry.sid)?.slide.problem),
    )
}

/**
 * Whoever enters, or connects again, after the board was closed still finds it: the lesson's history doesn't tell that.
 * Its announcement also leads there.
 */
function cameAfterClosing(lesson: Lesson, student: Person): boolean {
  const { world, record } = lesson
  const { service } = world.school
  const { identityId } = [...service.worldOf(0)!.people.values()].find(({ name }) => name === student.name)!
  const sent = service.journal
    .read()
    .flatMap(entry => (entry.kind === 'in' && entry.lessonId === record.id ? entry : []))
    .map(({ message, people, time }) => ({ op: (message as { op: string }).op, people, time }))
  // It is closed once more whenever the teacher comes back.
  const opening = sent.findLastIndex(({ op }) => op === 'newboard' || op === 'boardnav')
  const closing = sent.find(({ op }, n) => op === 'boardclose' && n > opening)
  const hello = sent.findLast(({ op, people }) => op === 'hello' && people[0] === identityId)
  const cameAt = Math.max(hello?.time ?? 0, written(lesson).readers.get(student) ?? 0)
  return closing !== undefined && cameAt > closing.time
}

/** PowerPoint that is turned below the board takes the class along, and its end doesn't bring the class back. */
function isTurnedBelow({ world, record }: Lesson): boolean {
  const isShown = (entry: TimelineEntry) =>
    entry.type === 'slide' || (entry.type === 'board' && (entry.action === 'new' || entry.action === 'nav'))
  return world.school.code.timeline.timelineOf(record).findLast(isShown)?.type === 'slide'
}

/** The lines on each of the lesson's boards, as its history tells. */
function recorded({ world, record }: Lesson): Set<number>[] {
  const boards = new Map<string, Set<number>>()
  for (const entry of world.school.code.timeline.timelineOf(record)) {
    if (entry.type !== 'board' && entry.type !== 'draw') continue
    const lines = boards.get(String(entry.boardid)) ?? new Set()
    boards.set(String(entry.boardid), lines)
    if (entry.type === 'draw') lines.add(Math.round(entry.coords[0]!.y))
    else if (entry.action === 'clear') lines.clear()
  }
  return [...boards.values()]
}

/** The blackboard. */
export const boards: Area = {
  actions: [
    action({
      says: 'the teacher opens the blackboard',
      weight: 20,
      can: ({ teacher }) => !board(teacher) && teacher.control('课堂互动'),
      does(lesson) {
        written(lesson).writer = lesson.teacher
        // A document that is still opening doesn't come any more.
        if (wishes(lesson).wanted?.title !== titleShown(lesson)) wishes(lesson).wanted = undefined
        return lesson.teacher.pressInTurn('课堂互动', '板书')
      },
    }),
    action({
      says: count => `the teacher writes ${count} lines`,
      choice: fc.integer({ min: 1, max: 4 }),
      weight: 60,
      can: ({ teacher }) => ownBoard(teacher) && teacher.find('.board-tools'),
      async does(lesson, count) {
        const { teacher, world } = lesson
        const own = written(lesson)
        // While a colleague presents, nothing of it reaches the class.
        const isAlone = lesson.teachers.filter(({ isTeaching }) => isTeaching).length === 1
        for (let n = 0; n < count && board(teacher) && teacher.find('.board-tools'); n++) {
          const height = ++own.count
          await teacher.drawLine(board(teacher)!, height)
          // One that is begun as another board appears is cut off, which the teacher sees.
          if (isAlone && board(teacher) && linesOn(board(teacher)!).has(height))
            own.lines.push({ height, board: nameOf(teacher) })
          await world.pass(400)
        }
      },
    }),
    action({
      says: 'the teacher wipes the board',
      weight: 15,
      can: ({ teacher }) => ownBoard(teacher) && teacher.control('清除本页笔迹'),
      does(lesson) {
        const own = written(lesson)
        const wiped = nameOf(lesson.teacher)
        own.lines = own.lines.filter(line => line.board !== wiped)
        lesson.teacher.press('清除本页笔迹')
      },
    }),
    action({
      says: button => `the teacher presses “${button}” at the board`,
      choice: fc.constantFrom('上一页', '下一页', '新建', '新建', '当前页截屏发送全班'),
      weight: 40,
      can: ({ teacher }, button) =>
        ownBoard(teacher) && teacher.control(button, teacher.find('.lesson-board')),
      does: ({ teacher }, button) => teacher.press(button, teacher.find('.lesson-board')),
    }),
    action({
      says: 'the teacher closes the blackboard',
      weight: 20,
      can: ({ teacher }) => ownBoard(teacher),
      does: ({ teacher }) => teacher.press('关闭', teacher.find('.lesson-board')),
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} opens what is announced`,
      choice: fc.nat({ max: 1 }),
      weight: 20,
      can: ({ students }, n) => students[n]!.find('.popup', /板书/),
      does(lesson, n) {
        const student = lesson.students[n]!
        written(lesson).readers.set(student, lesson.world.clock.now())
        student.click(student.find('.popup', /板书/)!)
      },
    }),
  ],
  rules: [
    {
      says: 'Every line is on the board on which it was written',
      broken(lesson) {
        const { lines } = written(lesson)
        // What was written offline before a crash is sent once the teacher is back.
        if (!lesson.teacher.isTeaching) return undefined
        const there = recorded(lesson)
        const placeOf = ({ height }: Line) => there.findIndex(one => one.has(height))
        const areApart = (one: Line, other: Line) =>
          one.board && other.board && (one.board === other.board) !== (placeOf(one) === placeOf(other))
        const bad = lines.find(line => placeOf(line) < 0 || lines.some(other => areApart(line, other)))
        return bad && `${JSON.stringify(bad)} is not so on ${there.map(sorted).join(' / ')}`
      },
    },
    {
      says: 'The teacher sees what is on the board',
      broken(lesson) {
        const { teacher } = lesson
        if (!ownBoard(teacher) || !teacher.find('.board-tools')) return undefined
        const seen = linesOn(board(teacher)!)
        const there = ['', ...recorded(lesson).map(sorted)]
        const own = written(lesson).lines.filter(line => line.board === nameOf(teacher))
        const isWrong = !there.includes(sorted(seen)) || own.some(({ height }) => !seen.has(height))
        return isWrong && `${sorted(seen)} instead of one of ${there.join(' / ')}`
      },
    },
    {
      says: 'Students see the board as long as the teacher does',
      broken(lesson) {
        const { teacher, students } = lesson
        if (!teacher.isTeaching) return undefined
        const { settled } = lesson.world.school.code.show.showOf(lesson.record)
        for (const student of students) {
          // Some stay in the last lesson after its end.
          if (student.hasRead('下课啦！')) continue
          const isShown = student.route.startsWith('/student/board/')
          // A page that lies over the board leaves it there, and so does a colleague who takes the lesson over.
          const isLeft = teacher.route === '/teacher' && written(lesson).writer === teacher
          if (isShown && isLeft && settled && hasSlideToShow(lesson) && !cameAfterClosing(lesson, student))
            return `${student.name} still sees it`
          if (!board(teacher)) continue
          // A document that is shown below the board has the class. Whoever looks at a picture that was shared stays there,
          // and has a button that leads to the board.
          const isLed = !settled && !isTurnedBelow(lesson)
          if (isLed && /^\/student(\/ppt\/.*)?$/.test(student.route) && !student.find('.popup, .back'))
            return `${student.name} sees ${student.route} instead`
          const [seen, expected] = [linesOn(board(student) ?? {}), linesOn(board(teacher)!)]
          if (isShown && sorted(seen) !== sorted(expected))
            return `${student.name} sees ${sorted(seen)} instead of ${sorted(expected)}`
        }
        return undefined
      },
    },
  ],
}
