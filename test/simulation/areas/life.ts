/*
 * Simulates how lessons are started, ended, left and joined, and checks that they end only when
 * somebody meant them to. Actions that may end a lesson first put its id into a set shared across
 * the simulated world, and a rule compares the ended lessons with that set. Some actions also
 * register a wish, a condition that has to come true later, which is checked by the rule for
 * wishes. A second rule looks for people who are still inside a lesson that has ended.
 */
import fc from 'fast-check'
import type { Person } from '../people/person'
import { wish, wishesComeTrue } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import { seeded, type Lesson } from '../story/lesson'
import { askedOn, asker } from './colleague'

/** The ids of the lessons that a teacher wanted to end. */
export const unwanted = memory(
  () => new Set<string>(),
  ({ world }) => world,
)

/**
 * Finds the entry of the simulated class in a list on the person's screen. The actions use it as a
 * sign that the home page shows a running lesson.
 */
const card = (person: Person) => person.find('li', seeded.classroom)
/** The teacher's other class has a lesson, too. */
const otherCard = (person: Person) => person.find('li', /夜校班.*进入课堂/)
/**
 * An id that isn't among the records gives false, the same as a lesson that is still running.
 */
export const isOver = (lesson: Lesson, id: string) =>
  lesson.records.find(one => one.id === id)?.endedAt !== undefined

/** Tells whoever ends the lesson, and sees it end. */
function wantEnd(lesson: Lesson, person: Person, id: string): void {
  // Has to come before the button is pressed, since the rule below reports an ended lesson whose
  // id isn't in this set.
  unwanted(lesson).add(id)
  // A message that ending has failed also fulfils the wish: the teacher has got an answer, even if
  // the lesson goes on.
  wish(lesson, person, 'the lesson to end', () => isOver(lesson, id) || person.sees.includes('结课失败'))
}

/** Presses the end button of the dialog, or thinks better of it. */
async function answerEnd(
  lesson: Lesson,
  person: Person,
  answer: string,
  id = person.lesson?.id,
): Promise<void> {
  // Does nothing if no dialog came up or it lacks this answer, so callers can pass an answer that
  // only some dialogs offer.
  if (!person.modal || !person.control(answer)) return
  // Only this answer counts as wanting the end. With 取消 or 暂不结束 the id stays out of the set, and a
  // lesson that ended anyway would be reported.
  if (answer === '结束授课' && id) wantEnd(lesson, person, id)
  person.press(answer)
  await lesson.world.pass(3000)
}

/** Opens the form on the home page, unless PowerPoint has, and chooses the class. */
async function openForm(lesson: Lesson, person: Person): Promise<boolean> {
  // A function rather than a value, because the field has to be looked up again after the form has
  // been opened.
  const courseField = () => person.find('input', '课程')
  if (!courseField()) await person.pressInTurn('开启授课')
  const courses = courseField()
  if (!courses) return false
  person.click(courses)
  await lesson.world.pass(300)
  return person.pressInTurn(/大学物理$/)
}

/**
 * True while the request was made from the page that is still open and another teacher's screen
 * still names this person as the one asking. After a reload the page differs, and the request no
 * longer counts.
 */
const hasAsked = (lesson: Lesson, person: Person) =>
  askedOn(lesson).get(person) === person.computer.page &&
  lesson.teachers.some(other => asker(other) === person.name)

function leave(lesson: Lesson, person: Person): Promise<void> {
  // Noted before the press, so the time is that of leaving and not of the pause that follows.
  person.leftAt = lesson.world.clock.now()
  person.press('关闭')
  // Evaluated later, as part of the wish. A dialog that opens for the person also settles it.
  const isWithdrawn = () => person.modal || !hasAsked(lesson, person)
  wish(lesson, person, 'nobody to wait for an answer', isWithdrawn)
  // Pressed again at once, the same button would close the client.
  return lesson.world.pass(1000)
}

/**
 * Two of the three entries are the ending, so about two draws in three go through with it.
 */
const mostly = fc.constantFrom('结束授课', '结束授课', '取消')

/** How a lesson begins, ends and is entered again. */
export const life: Area = {
  actions: [
    action({
      says: answer => `the teacher wants to end the lesson, and presses ${answer}`,
      choice: mostly,
      weight: 2,
      // The end button is also offered on the home page, so this guard asks for a teacher who is
      // teaching. The action for the home page asks for the card instead.
      can: ({ teacher }) => teacher.isTeaching && !teacher.modal && teacher.control('结束授课'),
      async does(lesson, answer) {
        if (await lesson.teacher.pressInTurn('结束授课')) await answerEnd(lesson, lesson.teacher, answer)
      },
    }),
    action({
      // Half of the draws stay in the lesson with 暂不结束, a quarter end it, and a quarter cancel.
      says: answer => `the teacher closes the window, and presses ${answer}`,
      choice: fc.constantFrom('暂不结束', '暂不结束', '结束授课', '取消'),
      weight: 3,
      can: ({ teacher }) => teacher.isTeaching && !teacher.modal && teacher.control('关闭'),
      async does(lesson, answer) {
        if (await lesson.teacher.pressInTurn('关闭')) await answerEnd(lesson, lesson.teacher, answer)
      },
    }),
    action({
      says: answer => `the teacher wants to end the lesson on the home page, and presses ${answer}`,
      choice: mostly,
      weight: 20,
      can: ({ teacher }) => !teacher.modal && card(teacher),
      async does(lesson, answer) {
        const { teacher, world, record } = lesson
        for (const button of ['更多', '结束授课']) {
          // Looked up anew for each button, since the list may have changed in the second after
          // the first press. If the card or the button is gone, the teacher gives up without
          // having wanted anything.
          const place = card(teacher)
          if (!place || !teacher.control(button, place)) return
          teacher.press(button, place)
          await world.pass(1000)
        }
        // On the home page the teacher may have no current lesson to take the id from, so the
        // record's id is passed.
        await answerEnd(lesson, teacher, answer, record.id)
      },
    }),
    action({
      says: 'the teacher looks into the lesson of another class, and comes back',
      weight: 15,
      can: ({ teacher }) => !teacher.modal && card(teacher) && otherCard(teacher),
      async does({ teacher, world }) {
        teacher.press('进入课堂', otherCard(teacher))
        await world.pass(5000)
        await teacher.leaveLesson()
      },
    }),
    action({
      says: 'the teacher ends the lesson in PowerPoint',
      weight: 3,
      can: ({ teacher: { computer } }) => !computer.isAsleep && computer.powerPoint?.addin.state.lessonId,
      does(lesson) {
        const { teacher, record } = lesson
        // PowerPoint can hold a lesson while the teacher's client shows none, and then the id
        // comes from the record.
        unwanted(lesson).add(teacher.lesson?.id ?? record.id)
        // Not awaited: the story goes on while the add-in handles the press. The guard has made
        // sure that PowerPoint is there.
        void teacher.computer.powerPoint!.addin.press('end-lesson', {})
      },
    }),
    action({
      says: 'the teacher starts a lesson',
      weight: 150,
      can: ({ teacher }) => !teacher.modal && !card(teacher) && teacher.control('开启授课'),
      async does(lesson) {
        const { teacher } = lesson
        if (!(await openForm(lesson, teacher))) return
        if (!(await teacher.pressInTurn('开启授课'))) return
        // A dialog fulfils the wish as well as a running lesson, because the start may be answered
        // with a question or a refusal.
        wish(lesson, teacher, 'a lesson', () => teacher.modal || teacher.isTeaching)
      },
    }),
    action({
      says: answer => `the teacher starts a lesson although one is running, and presses ${answer}`,
      choice: fc.constantFrom('恢复', '恢复', '不恢复', '进入课堂'),
      weight: 20,
      can: ({ teacher }) => !teacher.modal && card(teacher) && teacher.control('开启授课'),
      async does(lesson, answer) {
        const { teacher, record } = lesson
        if (!(await openForm(lesson, teacher))) return
        await teacher.pressInTurn('开启授课')
        // If the client doesn't offer the drawn answer, the teacher closes what is open, in two
        // presses, and nothing is marked as unwanted.
        if (!teacher.control(answer)) return void (await teacher.pressInTurn('关闭', '关闭'))
        // Declining to resume gives up the running lesson, so its end has to be allowed before the
        // button is pressed.
        if (answer === '不恢复') unwanted(lesson).add(record.id)
        await teacher.pressInTurn(answer)
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} leaves the lesson`,
      choice: fc.nat({ max: 11 }),
      weight: 3,
      can: ({ someone }, n) => someone(n).lesson?.as === 'student' && someone(n).control('关闭'),
      does: (lesson, n) => leave(lesson, lesson.someone(n)),
    }),
    action({
      says: (n, { teachers }) => `${teachers[n]!.name} doesn't wait for the answer, and leaves the lesson`,
      choice: fc.nat({ max: 1 }),
      weight: 300,
      can: (lesson, n) => {
        // The draw can be 1 even if there is only one teacher, so the person may be undefined, and
        // the guard below then fails.
        const person = lesson.teachers[n]
        // At home the same button closes the client.
        return person?.lesson && hasAsked(lesson, person) && !person.modal && person.control('关闭')
      },
      does: (lesson, n) => leave(lesson, lesson.teachers[n]!),
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} leaves, as the lesson is over`,
      choice: fc.nat({ max: 11 }),
      weight: 100,
      can(story, n) {
        const { lesson } = story.someone(n)
        return lesson?.as === 'student' && isOver(story, lesson.id) && story.someone(n).control('关闭')
      },
      does: ({ someone }, n) => someone(n).press('关闭'),
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} joins with the code`,
      choice: fc.nat({ max: 1 }),
      weight: 150,
      // A student who already sees the class in the list has no need of the code, and an ended
      // lesson can't be joined with it.
      can: ({ students, record }, n) =>
        record.endedAt === undefined && !card(students[n]!) && students[n]!.control('加入课堂'),
      async does(lesson, n) {
        const student = lesson.students[n]!
        await student.pressInTurn('加入课堂')
        // The search is confined to the dialog, so that an input elsewhere on the page isn't
        // filled in by mistake.
        const field = student.modal && student.find<HTMLInputElement>('input', undefined, student.modal)
        if (!field) return
        student.type(lesson.record.inviteCode, field)
        await student.pressInTurn('确认')
      },
    }),
  ],
  rules: [
    wishesComeTrue,
    {
      says: 'A lesson ends only if a teacher wanted that',
      betweenLessons: true,
      // Reads the service's own lessons rather than the story's records, so a lesson that the
      // story doesn't follow is checked too.
      broken(lesson) {
        const { lessons } = lesson.world.school.service.worldOf(0)!
        // A running lesson gets 0 as its end and fails the first comparison, and so does one that
        // ended before the simulation began. With a live caster, a lesson ended 45 s after its
        // start is excused, as 45,000 is below 60,000, but one ended after 60 s is not.
        const ended = [...lessons.values()].find(
          ({ id, endedAt = 0, startedAt, liveCasterId }) =>
            endedAt > lesson.world.clock.start &&
            !unwanted(lesson).has(id) &&
            // The director calls off a start that the service has answered too late.
            !(liveCasterId && endedAt - startedAt < 60_000),
        )
        return ended && `${ended.title} has ended`
      },
    },
    {
      says: 'A lesson that has ended is over for everybody',
      betweenLessons: true,
      // A student may stay on the page once the notice that class is over has been read. Somebody
      // who is still teaching has no such excuse.
      broken(lesson) {
        const isGoingOn = (person: Person) =>
          person.lesson &&
          isOver(lesson, person.lesson.id) &&
          // Whoever came too late is told so.
          !person.modal &&
          (person.isTeaching || !person.hasRead('下课啦！'))
        const person = lesson.people.find(isGoingOn)
        return person && `${person.name} is still in it`
      },
    },
  ],
}
