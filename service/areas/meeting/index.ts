import type { Area } from '../../core/area'
import { meetingRoutes, participantsOf } from './routes'

export const meeting: Area = {
  routes: meetingRoutes,
  hello: ({ lesson }) => ({ interactive: participantsOf(lesson).size > 0 }),
}
