/*
 * Gathers the routes, socket operations and simulated behaviour for problems into one area object
 * that the service can register.
 */
import type { Area } from '../../core/area'
import { answering } from './answering'
import { problemOps } from './ops'
import { answerRoutes, resultRoutes, sendingRoutes } from './routes'

export const problems: Area = {
  routes(routes) {
    sendingRoutes(routes)
    answerRoutes(routes)
    resultRoutes(routes)
  },
  ops: problemOps,
  behaviours: { answering },
}
