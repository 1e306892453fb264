import type { Area } from '../../core/area'
import { deviceOps } from './devices'
import { meetingRoutes, participantsOf } from './routes'

export const meeting: Area = {
  routes: meetingRoutes,
  ops: deviceOps,
  hello: ({ lesson }) => ({ interactive: participantsOf(lesson).size > 0 }),
}
