/*
 * Takes in what digital pens and answer cards deliver through the teacher's client. A pen serial
 * is first resolved to its owner, who must have a role in the lesson; the answer or remark is then
 * accepted for that lesson. Answers go to the shared problem code and reactions to the emoji code,
 * while written pages and remarks are kept per lesson under the problem's id.
 */
import { Roles } from '@/shared/constants'
import type { PenRemark } from '@/shared/endpoints/pens'
import type { Router } from '../../core/router'
import { addReaction } from '../emoji/routes'
import { roleIn, type Lesson } from '../lessons/lessons'
import { invalid } from '../presentations/presentations'
import { addAnswer, sentProblem } from '../problems/problems'
import { ownerIn, paperWorkOf, penOwnersOf } from './pens'

/** The card's four faces: not understood, too fast, understood, thumbs up. */
const cardEmoji = new Map([
  ['A', 0],
  ['B', 1],
  ['C', 2],
  ['D', 5],
])

/**
 * Makes the entry on first use, so pages and remarks may arrive in either order and still share
 * one. A problem is looked up among the sent ones before anything is stored.
 */
function paperWork(lesson: Lesson, problemId: string) {
  const { id } = sentProblem(lesson, problemId)
  if (!paperWorkOf(lesson).has(id)) paperWorkOf(lesson).set(id, {})
  return paperWorkOf(lesson).get(id)!
}

export function penRoutes(routes: Router): void {
  /** Gives a pen to somebody else. Without a person it has no owner. */
  routes.open('POST', '/_control/pen', ({ world, text }) => {
    // A name that matches nobody counts as no person, so a misspelt one also takes the pen from
    // its owner.
    const owner = [...world.people.values()].find(({ name }) => name === text('person'))
    if (owner) penOwnersOf(world).set(text('serial'), owner)
    else penOwnersOf(world).delete(text('serial'))
  })

  routes.teaching('GET', '/v/dot_matrix/get_pen_user_info_list', ({ world, lesson }) =>
    [...penOwnersOf(world)]
      .filter(([, owner]) => roleIn(world, lesson, owner) === Roles.STUDENT)
      .map(([penSerial, { identityId, name }]) => ({
        uid: identityId,
        name,
        role: Roles.STUDENT,
        penSerial,
      })),
  )

  routes.teaching(
    'POST',
    '/api/v3/vote-machine/answer-lesson-problem',
    ({ world, lesson, request, text, number }) => {
      const student = ownerIn(world, lesson, text('device_id'))
      const author = { person: student, role: roleIn(world, lesson, student) }
      // A missing `dt` becomes Infinity and gives the present time. A time ahead of this clock is
      // cut back to now, and an earlier one is kept.
      const givenAt = Math.min(number('dt') ?? Infinity, Date.now())
      addAnswer(sentProblem(lesson, text('lesson_problem_id')), author, request.fields.result, givenAt)
      // Whoever answers with a pen is in the room.
      if (!lesson.checkins.has(student.id)) lesson.checkins.set(student.id, Date.now())
    },
  )

  routes.teaching('POST', '/api/v3/vote-machine/send-emoji', ({ world, sockets, lesson, text }) => {
    // Called for its refusal alone, since the reaction does not say whose it is.
    ownerIn(world, lesson, text('device_id'))
    const emoji = cardEmoji.get(text('emoji'))
    // Compared with undefined because face A stands for emoji 0, which is falsy.
    if (emoji === undefined) throw invalid('参数错误')
    addReaction(sockets, lesson, emoji)
  })

  routes.teaching('POST', '/v/dot_matrix/dot_matrix_problem', ({ lesson, request, text }) => {
    const pages = request.fields.export_data
    // `typeof null` is 'object' too, hence the second test.
    if (typeof pages !== 'object' || !pages) throw invalid('参数错误')
    paperWork(lesson, text('problem_id')).pages = pages as Record<string, string>
  })

  routes.teaching('POST', '/api/v3/vote-machine/add-subj-remark', ({ world, lesson, request, text }) => {
    const remarks = request.fields.remark_list as PenRemark[]
    if (!Array.isArray(remarks)) throw invalid('参数错误')
    // All pens are checked before anything is stored, so one unknown serial refuses the whole list
    // and the earlier remarks stay.
    for (const { device_id } of remarks) ownerIn(world, lesson, device_id)
    paperWork(lesson, text('lesson_problem_id')).remarks = remarks
  })
}
