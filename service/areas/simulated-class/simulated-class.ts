import { setTimeout } from 'node:timers/promises'
import { Caller } from '../../caller'
import { badRequest } from '../../core/errors'
import type { Call } from '../../core/router'
import { perLesson } from '../../core/state'
import { studentsOf } from '../classrooms/classrooms'
import { classroomsOf, codeToShow, roleIn, type Lesson } from '../lessons/lessons'
import { addPerson, Occupation, type Person } from '../people/people'
import { SimulatedStudent, type Behaviour, type Ticket } from './student'

const maxStudents = 500
/** Check-ins in flight at a time, so that the client's own calls are still answered promptly. */
const parallelCheckIns = 10

const classOf = perLesson(() => ({ students: [] as SimulatedStudent[] }))

/** The simulated students who are in the lesson or on their way in. */
export const simulatedStudents = (lesson: Lesson): SimulatedStudent[] =>
  classOf(lesson).students.filter(student => !student.hasLeft)

export function stopClass(lesson: Lesson): number {
  const students = simulatedStudents(lesson)
  for (const student of students) student.leave()
  classOf(lesson).students = []
  return students.length
}

export interface NewClass {
  count: number
  /** The arrivals are spread over this many milliseconds. */
  over: number
  behaviours: Behaviour[]
}

/** Lets `count` more students in. Resolves when the last one is connected or was refused. */
export async function startClass(call: Call, lesson: Lesson, { count, over, behaviours }: NewClass) {
  const { world, service, request } = call
  const room = maxStudents - simulatedStudents(lesson).length
  if (!Number.isInteger(count) || count < 1 || count > room) throw badRequest(`students: 1 to ${room}?`)
  const students = choosePeople(call, lesson, count).map(
    person => new SimulatedStudent(person, new Caller(service.address, world.host), request.fields, lesson),
  )
  classOf(lesson).students.push(...students)
  world.discarded.addEventListener('abort', () => stopClass(lesson))

  // Members follow the lesson's notification; newcomers scan the code on the class screen.
  const ticketFor = (person: Person): Ticket =>
    roleIn(world, lesson, person)
      ? { lessonId: lesson.id }
      : { inviteCode: codeToShow(lesson), joinIfNotIn: true }

  const started = Date.now()
  const queue = students.entries()
  const refused: string[] = []
  async function admitFromQueue(): Promise<void> {
    for (const [n, student] of queue) {
      const wait = started + (n * over) / count - Date.now()
      if (wait > 0 && !student.hasLeft) await setTimeout(wait)
      if (student.hasLeft) continue
      await student.enter(ticketFor(student.person), behaviours).catch((error: Error) => {
        refused.push(`${student.person.name}: ${error.message}`)
        student.leave()
      })
    }
  }
  await Promise.all(Array.from({ length: parallelCheckIns }, admitFromQueue))
  return { lessonId: lesson.id, joined: students.filter(student => !student.hasLeft).length, refused }
}

/** The class's own students first, then others of the school, then new people. Nobody who is connected already. */
function choosePeople({ world, sockets }: Call, lesson: Lesson, count: number): Person[] {
  const present = new Set(
    [...sockets.in(lesson.id), ...simulatedStudents(lesson)].map(({ person }) => person),
  )
  const enrolled = classroomsOf(world, lesson).flatMap(classroom => studentsOf(world, classroom))
  const people = [...new Set([...enrolled, ...world.people.values()])]
    .filter(person => person.occupation === Occupation.STUDENT && !present.has(person))
    .slice(0, count)
  while (people.length < count) people.push(addPerson(world, inventedName(world.people.size)))
  return people
}

const familyNames = [...'王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗郑梁谢宋唐许韩冯邓曹彭']
const givenNames =
  '浩然 欣妍 博文 雅琪 俊豪 思彤 泽宇 佳琳 睿 语桐 鹏飞 紫涵 凯 晨曦 志强 婉婷 嘉诚 雪 皓轩 依诺 文昊 心悦 振华'.split(
    ' ',
  )

/** The two lists have coprime lengths, so a name repeats only after every combination was used. */
const inventedName = (n: number): string =>
  `${familyNames[n % familyNames.length]}${givenNames[n % givenNames.length]}`
