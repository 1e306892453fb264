/*
 * Maps HTTP calls to the functions on study tasks. Teaching calls publish, end and watch tasks,
 * while the phone calls let a student read the running ones and ask questions. A task is looked up
 * within the caller's own lesson, so an id from another lesson is refused.
 */
import { badRequest } from '../../core/errors'
import type { Router } from '../../core/router'
import { endTask, exchange, findTask, publishTask, taskInfo, tasksOf } from './tasks'

const path = '/api/v3/lesson/ai-task'

export function studyTaskRoutes(routes: Router): void {
  routes.teaching('POST', `${path}/send`, call =>
    publishTask(call, {
      instructionId: call.text('instructionId'),
      taskName: call.text('taskName'),
      limit: call.number('limit'),
    }),
  )

  routes.teaching('POST', `${path}/stop`, call => endTask(call, findTask(call.lesson, call.text('taskId'))))

  /** Newest first. */
  routes.teaching('GET', `${path}/list`, call => ({
    tasks: tasksOf(call.lesson)
      .filter(({ endedAt }) => call.number('status') !== 1 || endedAt === undefined)
      .map(task => taskInfo(call, task))
      .reverse(),
  }))

  routes.teaching('GET', `${path}/student-list`, ({ lesson, text, number }) => {
    const { startedAt, endedAt, limit, students } = findTask(lesson, text('taskId'))
    const size = number('pageSize') ?? 10
    // Pages count from 1: page 2 of size 10 starts at 10 and shows the 11th to 20th student to
    // have started. A page past the end is empty, though `totalCount` stays the same.
    const from = ((number('pageIndex') ?? 1) - 1) * size
    return {
      startTime: startedAt,
      currentTime: Date.now(),
      ...(endedAt !== undefined && { endTime: endedAt }),
      limit,
      list: [...students.values()].slice(from, from + size),
      totalCount: students.size,
    }
  })

  // A student who has not asked anything yet gives null, but an unknown task is an error.
  routes.teaching(
    'GET',
    `${path}/student-detail`,
    ({ lesson, text, number }) =>
      findTask(lesson, text('taskId')).students.get(number('identityId') ?? 0) ?? null,
  )

  /** The running tasks, with the student's own conversation. */
  routes.inLesson('GET', '/phone/calls/study-tasks', ({ lesson, person }) => ({
    tasks: tasksOf(lesson)
      .filter(({ endedAt }) => endedAt === undefined)
      .map(({ id, name, prompt, students }) => ({
        taskId: id,
        name,
        prompt,
        content: students.get(person.identityId)?.content ?? [],
      })),
  }))

  // The question is trimmed before it is checked and stored, so one of spaces alone is refused.
  routes.inLesson('POST', '/phone/calls/study-task', call => {
    const question = call.text('question').trim()
    if (!question) throw badRequest('question?')
    return { answer: exchange(call, call.person, findTask(call.lesson, call.text('taskId')), question) }
  })
}
