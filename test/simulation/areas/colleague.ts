import fc from 'fast-check'
import { signIn } from '../people/arriving'
import type { Person } from '../people/person'
import { wish } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import { enterLesson, seeded, type Lesson } from '../story/lesson'
import type { SocketEnd } from '../world/sockets'

/** The name in the question whether to hand the lesson over. */
export const asker = ({ modal, sees }: Person) => modal && /(\S+)老师想要夺取课堂控制权/.exec(sees)?.[1]

const presents = ({ record }: Lesson, person: Person) =>
  person.isTeaching && person.lesson!.id === record.id && !person.isShutOut

/** On which page somebody has last asked for a lesson. After a crash nobody takes the question back. */
export const askedOn = memory(() => new Map<Person, unknown>())

/** Who wanted to present it last. */
const wanted = memory((): { by?: Person } => ({}))

function wishToPresent(lesson: Lesson, person: Person): void {
  wanted(lesson).by = person
  const isOutdated = () => wanted(lesson).by !== person || lesson.record.endedAt !== undefined
  wish(lesson, person, 'to present the lesson', () => presents(lesson, person) || isOutdated())
}

/** Those whom the service takes for the lesson's presenters. */
const seated = ({ world: { school }, record }: Lesson) =>
  school.sockets
    .in(record.id)
    // One that has broken off without a word stays for a while.
    .filter(({ role, socket }) => role === 'addin' && (socket as unknown as SocketEnd).peer.readyState === 1)
    .map(({ person }) => person!.name)

/** A second teacher, who takes the lesson over and gives it back. */
export const colleague: Area = {
  actions: [
    action({
      says: `${seeded.colleague} comes with a computer, and enters the lesson`,
      weight: 20,
      can: ({ teachers }) => teachers.length === 1,
      async does({ teachers, world }) {
        const person = await signIn(world, seeded.colleague)
        teachers.push(person)
        if (person.find('li', seeded.classroom)) enterLesson(person)
      },
    }),
    action({
      says: ([n, answer], { teachers }) =>
        `${teachers[n]!.name} wants to take the lesson over, and presses ${answer}`,
      choice: fc.tuple(fc.nat({ max: 1 }), fc.constantFrom('切换为老师', '切换为老师', '取消')),
      weight: 30,
      can: ({ teachers, record }, [n]) =>
        teachers[n]?.lesson?.as === 'student' &&
        teachers[n].lesson.id === record.id &&
        teachers[n].control('更多'),
      async does(lesson, [n, answer]) {
        const person = lesson.teachers[n]!
        askedOn(lesson).set(person, person.computer.page)
        const isFree = seated(lesson).length === 0
        if (!(await person.pressInTurn('更多', '切换为老师'))) return
        if (person.modal) return void (await person.pressInTurn(answer))
        // Of two who take a free lesson at the same moment, one is the first.
        const isLate = isFree && seated(lesson).some(name => name !== person.name)
        if (!isLate) wishToPresent(lesson, person)
      },
    }),
    action({
      says: ([n, answer], { teachers }) =>
        `${teachers[n]!.name} is asked for the lesson, and presses ${answer}`,
      choice: fc.tuple(fc.nat({ max: 1 }), fc.constantFrom('同意', '同意', '不同意')),
      weight: 200,
      // Another dialog may lie over the question.
      can: ({ teachers }, [n, answer]) => teachers[n] && asker(teachers[n]) && teachers[n].control(answer),
      does(lesson, [n, answer]) {
        const person = lesson.teachers[n]!
        const next = lesson.teachers.find(({ name }) => name === asker(person))
        person.press(answer)
        // Whoever has gone meanwhile, for instance because the page has crashed, doesn't hear it.
        if (answer === '同意' && next?.lesson?.id === lesson.record.id) wishToPresent(lesson, next)
      },
    }),
    action({
      says: 'the teacher watches the lesson as a student does',
      weight: 3,
      can: ({ teacher }) => teacher.isTeaching && teacher.control('更多'),
      does: ({ teacher }) => teacher.pressInTurn('更多', '切换为学生'),
    }),
  ],
  rules: [
    {
      says: 'One teacher presents the lesson, and everybody agrees on who',
      broken(lesson) {
        // Two may, after an outage, until one of them has answered the question.
        if (lesson.record.endedAt !== undefined || lesson.teachers.some(asker)) return undefined
        const service = seated(lesson).join()
        const pages = lesson.teachers
          .filter(one => presents(lesson, one))
          .map(({ name }) => name)
          .join()
        return (
          (service !== pages || service.includes(',')) &&
          `the service says ${service || 'nobody'}, and on the screens it is ${pages || 'nobody'}`
        )
      },
    },
  ],
}
