/*
 * Joins the meeting's routes, operations and behaviour, and greets each person with whether a
 * meeting is offered to them.
 */
import type { Area } from '../../core/area'
import { deviceOps } from './devices'
import { joiningMeeting } from './joining'
import { isOfferedMeeting } from './meeting'
import { meetingRoutes } from './routes'

export const meeting: Area = {
  routes: meetingRoutes,
  ops: deviceOps,
  behaviours: { joiningMeeting },
  hello: ({ world, lesson, person }) => ({ interactive: isOfferedMeeting(world, lesson, person) }),
}
