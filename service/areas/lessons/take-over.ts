import { Roles, teaches } from '@/shared/constants'
import { Caller } from '../../caller'
import { badRequest } from '../../core/errors'
import type { Call, Router } from '../../core/router'
import { Occupation, type Person } from '../people/people'
import { SimulatedStudent } from '../simulated-class/student'
import { roleIn, type Lesson } from './lessons'

/** A teacher of the class other than the presenter. Where there is none, one of the school joins the class. */
function findColleague({ world }: Call, lesson: Lesson, presenter: Person): Person {
  const others = [...world.people.values()].filter(
    person => person !== presenter && person.occupation === Occupation.TEACHER,
  )
  const member = others.find(person => teaches(roleIn(world, lesson, person)))
  if (member) return member
  const newcomer = others.find(person => !roleIn(world, lesson, person))!
  world.classrooms.get(lesson.classroomId)!.members.set(newcomer.id, Roles.COLLABORATOR)
  return newcomer
}

/** A colleague joins as an observer and asks for the lesson, and presents it if the presenter agrees. */
export function takeOverRoutes(routes: Router): void {
  routes.open('POST', '/_control/take-over', async call => {
    const { service, world, sockets, text } = call
    const lesson = world.lessons.get(text('lessonId'))
    const presenter = lesson && sockets.presenter(lesson.id)?.person
    if (!lesson || !presenter) throw badRequest('nobody presents this lesson')

    const person = findColleague(call, lesson, presenter)
    const colleague = new SimulatedStudent(person, new Caller(service.address, world.host), {}, lesson)
    colleague.on('depriveaction', ({ action }) =>
      action === 'agree' ? colleague.present() : colleague.leave(),
    )
    // The first teacher may ask for the lesson back.
    colleague.on('deprive', ({ userid }) => {
      colleague.send({ op: 'depriveaction', role: 'addin', userid, action: 'agree' })
      colleague.after([500, 500], () => colleague.leave())
    })
    world.discarded.addEventListener('abort', () => colleague.leave())
    await colleague.enter({ lessonId: lesson.id }, [])
    colleague.send({ op: 'deprive', role: 'addin', name: person.name })
    return { colleague: person.name }
  })
}
