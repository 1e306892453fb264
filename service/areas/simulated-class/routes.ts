import { mergeFields } from '../../core/area'
import { badRequest } from '../../core/errors'
import type { Call, Router } from '../../core/router'
import { runningLessons, type Lesson } from '../lessons/lessons'
import { simulatedStudents, startClass, stopClass } from './simulated-class'
import type { Behaviour } from './student'

const allBehaviours = ({ service }: Call) => mergeFields(service.areas.map(area => area.behaviours))

/** The lesson that the call names, or else the newest one that somebody presents. */
export function chosenLesson({ world, sockets, text }: Call): Lesson {
  const id = text('lessonId')
  const lesson = runningLessons(world).findLast(one => (id ? one.id === id : sockets.presenter(one.id)))
  if (!lesson) throw badRequest(id ? 'no such lesson is running' : 'nobody presents a lesson: lessonId?')
  if (lesson.version !== 5) throw badRequest('this lesson belongs to an older client')
  return lesson
}

function chosenBehaviours(call: Call): Behaviour[] {
  const all = new Map(Object.entries(allBehaviours(call)))
  const names = call.request.fields['behaviours'] ?? [...all.keys()]
  if (!Array.isArray(names) || !names.every(name => all.has(String(name)))) {
    throw badRequest(`behaviours: a list out of [${[...all.keys()].join(', ')}]?`)
  }
  return names.map(name => all.get(String(name))!)
}

export const classConsoleState = (call: Call) => ({
  behaviours: Object.keys(allBehaviours(call)),
  /** Number of simulated students by lesson id. */
  simulated: Object.fromEntries(
    runningLessons(call.world).map(lesson => [lesson.id, simulatedStudents(lesson).length]),
  ),
})

export function classRoutes(routes: Router): void {
  routes.open('POST', '/_control/class', call =>
    startClass(call, chosenLesson(call), {
      count: call.number('students') ?? 30,
      over: call.number('over') ?? 0,
      behaviours: chosenBehaviours(call),
    }),
  )

  routes.open('POST', '/_control/class/stop', ({ world, text }) => {
    const lessons = [...world.lessons.values()].filter(({ id }) => ['', id].includes(text('lessonId')))
    return { stopped: lessons.reduce((sum, lesson) => sum + stopClass(lesson), 0) }
  })
}
