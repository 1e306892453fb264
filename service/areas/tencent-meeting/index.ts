/*
 * Connects the meeting routes and account seeding to the service, and adds a running meeting's
 * link to the hello.
 */
import type { Area } from '../../core/area'
import { seedAccounts } from './accounts'
import { meetingOf } from './meetings'
import { tencentMeetingRoutes } from './routes'

export const tencentMeeting: Area = {
  routes: tencentMeetingRoutes,
  seed: seedAccounts,
  hello: ({ lesson }) => ({ tencentInteractive: meetingOf(lesson).running?.url }),
}
