import type { Area } from '../../core/area'
import { deviceOps } from './devices'
import { isInteractive } from './meeting'
import { relayRoutes } from './relay'
import { meetingRoutes } from './routes'

export const meeting: Area = {
  routes(routes) {
    meetingRoutes(routes)
    relayRoutes(routes)
  },
  ops: deviceOps,
  hello: ({ lesson }) => ({ interactive: isInteractive(lesson) }),
}
