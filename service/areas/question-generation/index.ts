/*
 * Serves question making over HTTP: a signed-in person posts a text to start a task, polls for its
 * state and questions, may cancel it, and reports what became of the questions. The handlers hold
 * no state of their own; they read and change the world's task list, which the timed steps behind
 * startTask move forward meanwhile. Two open control routes show the tasks and let a caller hold
 * the queue, set its pace or make a task fail.
 */
import { questionRefusal } from '@/shared/records/questions'
import { AITaskStatus } from '@/shared/service-constants'
import type { Area } from '../../core/area'
import { badRequest, ServiceError } from '../../core/errors'
import { localized } from '../../core/localized'
import { activeTask, findTask, generationOf, isActive, startTask } from './tasks'

/** Questions made from a presentation's text, in the service's queue. */
export const questionGeneration: Area = {
  routes(routes) {
    routes.signedIn('GET', '/v/course_meta/ai_perm', ({ person }) => {
      if (person.phone) return {}
      const msg = localized('请先绑定手机号', person.language)
      throw new ServiceError(questionRefusal.unboundPhone, msg, { data: { msg } })
    })

    routes.signedIn('GET', '/v/course_meta/problem_generate', ({ world, person, text }) => {
      const task = findTask(world, person, text('id'))
      // The two states can differ: user_state follows the person's unfinished task whatever its
      // id, task_state the newest task with this id.
      return {
        user_state: activeTask(world, person)?.state ?? AITaskStatus.NONE,
        task_state: task?.state ?? AITaskStatus.NONE,
        result: task?.questions.slice(0, task.released) ?? [],
        ...(task && { group_count: task.groupCount }),
      }
    })

    routes.signedIn('POST', '/v/course_meta/problem_generate', ({ world, person, text }) => {
      startTask(world, person, text('id'), text('text'))
      return {}
    })

    routes.signedIn('GET', '/v/course_meta/problem_generate_result', ({ world, person, text }) => {
      const task = findTask(world, person, text('id'))
      return { result: task?.questions.slice(0, task.released) ?? [] }
    })

    routes.signedIn('POST', '/v/course_meta/cancel_problem_generate', ({ world, person, text }) => {
      const task = findTask(world, person, text('id'))
      // A finished task keeps its state. For an active one, the next scheduled step finds it
      // inactive and stops without planning another.
      if (task && isActive(task)) task.state = AITaskStatus.CANCEL
      return {}
    })

    routes.signedIn('POST', '/v/course_meta/problem_generate_usage', ({ world, person, text, number }) => {
      const used = { group: number('group') ?? 0, index: number('index') ?? 0 }
      findTask(world, person, text('id'))?.used.push(used)
      return {}
    })

    routes.signedIn('POST', '/v/course_meta/problem_generate_feedback', call => {
      const { world, person, text, number, flag, request } = call
      const feedback = request.fields.feedback === null ? null : flag('feedback')
      const given = { group: number('group') ?? 0, index: number('index') ?? 0, feedback }
      findTask(world, person, text('id'))?.feedback.push(given)
      return {}
    })

    routes.open('GET', '/_control/questions', ({ world }) => generationOf(world).tasks)

    routes.open('POST', '/_control/questions', ({ world, request, flag, number }) => {
      const generation = generationOf(world)
      // Set only when sent, so that a request with just fail or pace leaves the queue as it was.
      if ('hold' in request.fields) generation.isHeld = flag('hold')
      const pace = number('pace')
      if (pace !== undefined) {
        // The negated test also refuses NaN, which pace < 0 would let through.
        if (!(pace >= 0)) throw badRequest('pace must be a number of milliseconds')
        generation.pace = pace
      }
      const failing = flag('fail') && generation.tasks.findLast(isActive)
      if (failing) failing.state = AITaskStatus.FAILED
    })
  },
}
