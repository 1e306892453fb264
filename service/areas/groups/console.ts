/*
 * Lets the console start, finish and cancel groupings in a lesson and tells the lesson's connected
 * members. Each handler changes the state through the grouping functions first and pushes
 * afterwards, so the messages carry the result. Finishing and cancelling take no grouping id; they
 * act on the newest grouping that isn't cancelled.
 */
import { badRequest } from '../../core/errors'
import type { Call, Router } from '../../core/router'
import { chosenLesson } from '../simulated-class/routes'
import type { Lesson } from '../lessons/lessons'
import { addEvent, addToTimeline } from '../timeline/timeline'
import { cancelGrouping, finishGrouping, groupingsOf, startGrouping, teamOf, type Grouping } from './groups'

/**
 * Groupings are kept oldest first, hence the search from the end. A finished grouping still
 * counts, so it can be cancelled afterwards.
 */
function newestGrouping(lesson: Lesson): Grouping {
  const grouping = groupingsOf(lesson).findLast(({ deleted }) => !deleted)
  if (!grouping) throw badRequest('the lesson has no grouping')
  return grouping
}

/** Sends each member a message of its own, with the id of that member's team. */
function pushWithTeam(
  { sockets }: Call,
  lesson: Lesson,
  { group }: Grouping,
  message: { op: 'launchgroup'; group: { groupid: number } } | { op: 'finishgroup'; groupid: number },
): void {
  for (const member of sockets.in(lesson.id)) {
    // Undefined for a member without a team, such as everybody when a free grouping has just been
    // launched.
    const teamid = teamOf(group, member.person)?.id
    sockets.push(lesson.id, { ...message, lessonid: lesson.id, teamid }, { only: other => other === member })
  }
}

/** Teachers start groupings on their phones; here the console does. */
export function consoleRoutes(routes: Router): void {
  routes.open('POST', '/_control/group', call => {
    const lesson = chosenLesson(call)
    const cat = call.text('cat') === 'free' ? 'free' : 'random'
    // The size is at least 1, because with 0 joinTeam would find even a newly founded team full.
    const grouping = startGrouping(call.world, lesson, cat, Math.max(1, call.number('size') ?? 4))
    const group = addToTimeline(lesson, { type: 'group', groupid: grouping.group.id, cat })
    pushWithTeam(call, lesson, grouping, { op: 'launchgroup', group })
    return { groupId: group.groupid }
  })

  routes.open('POST', '/_control/group/finish', call => {
    const lesson = chosenLesson(call)
    const grouping = newestGrouping(lesson)
    // Has to run before the push, because it places the students who are left and their messages
    // need the new team ids.
    finishGrouping(call.world, lesson, grouping)
    pushWithTeam(call, lesson, grouping, { op: 'finishgroup', groupid: grouping.group.id })
  })

  routes.open('POST', '/_control/group/cancel', call => {
    const lesson = chosenLesson(call)
    const grouping = newestGrouping(lesson)
    cancelGrouping(call.world, lesson, grouping)
    // The same event is stored with the lesson and sent along. It is alike for everyone, so one
    // push does.
    const event = addEvent(lesson, grouping.cat === 'free' ? 'FREE_GROUP_CANCEL' : 'RANDOM_GROUP_CANCEL')
    call.sockets.push(lesson.id, {
      op: 'cancelgroup',
      lessonid: lesson.id,
      groupid: grouping.group.id,
      event,
    })
  })
}
