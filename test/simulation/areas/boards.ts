import fc from 'fast-check'
import { linesOn } from '../page/canvas'
import type { Person } from '../people/person'
import { action, memory, type Area } from '../story/area'
import { attendsAsStudent, type Lesson } from '../story/lesson'
import { asker } from './colleague'
import { runningShows } from './shown/power-point'
import { fullSlide, notePlace, titleShown, wishes } from './shown/seen'
import { phones } from './talk/roll-call'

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
        // One that was written before the service had named its board may be on this one.
        own.lines = own.lines.filter(line => line.board && line.board !== wiped)
        lesson.teacher.press('清除本页笔迹')
      },
    }),
    action({
      says: button => `the teacher presses “${button}” at the board`,
      choice: fc.constantFrom('上一页', '下一页', '新建', '新建', '当前页截屏发送全班', '缩小', '放大'),
      weight: 40,
      can: ({ teacher }, button) =>
        ownBoard(teacher) && teacher.control(button, teacher.find('.lesson-board')),
      does: ({ teacher }, button) => teacher.press(button, teacher.find('.lesson-board')),
    }),
    action({
      says: button => `the teacher presses “${button}” on the phone`,
      choice: fc.constantFrom('上一页' as const, '下一页' as const),
      weight: 20,
      can: lesson => phones(lesson).phone && lesson.world.school.code.show.showOf(lesson.record).current,
      async does(lesson, button) {
        const shows = runningShows(lesson.teacher).length
        phones(lesson).phone!.turn(button)
        await lesson.world.pass(1000)
        notePlace(lesson)
        // The step after the black page ends PowerPoint's show.
        if (runningShows(lesson.teacher).length < shows) wishes(lesson).wanted = undefined
      },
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
      says: 'The class is where the projector is: at the board while it covers the slides, otherwise at the slide',
      broken(lesson) {
        const { teacher, teachers, students } = lesson
        // The class stays with a colleague who has taken the lesson over, until this teacher has answered.
        if (!teacher.isTeaching || asker(teacher)) return undefined
        const { settled } = lesson.world.school.code.show.showOf(lesson.record)
        const covers = ownBoard(teacher) && teacher.find('.board-tools')
        // A page that lies over the board leaves the class there, and so does a colleague who takes the lesson over.
        const isAtSlides = (teacher.route === '/teacher' || board(teacher)) && !covers
        const hasSlide = (fullSlide(teacher) ?? runningShows(teacher)[0]) && settled && hasSlideToShow(lesson)
        const isLeft = isAtSlides && written(lesson).writer === teacher && hasSlide
        for (const student of [...students, ...teachers].filter(one => attendsAsStudent(lesson, one))) {
          // Some stay in the last lesson after its end.
          if (student.hasRead('下课啦！')) continue
          const isShown = student.route.startsWith('/student/board/')
          if (isShown && isLeft) return `${student.name} still sees the board`
          if (!covers) continue
          // Whoever looks at a picture that was shared stays there, and has a button that leads to the board.
          if (/^\/student(\/ppt\/.*)?$/.test(student.route) && !student.find('.popup, .back'))
            return `${student.name} sees ${student.route} instead of the board`
          const [seen, expected] = [linesOn(board(student) ?? {}), linesOn(board(teacher)!)]
          if (isShown && sorted(seen) !== sorted(expected))
            return `${student.name} sees ${sorted(seen)} instead of ${sorted(expected)}`
        }
        return undefined
      },
    },
  ],
}
