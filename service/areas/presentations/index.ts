/*
 * Assembles the area from slide and tag routes, show operations, the state for newcomers and the
 * simulated doubts.
 */
import type { Area } from '../../core/area'
import { presentationRoutes } from './routes'
import { showHello, showOps } from './show'
import { markingUnclear, tagRoutes } from './tags'

export const presentations: Area = {
  routes(routes) {
    presentationRoutes(routes)
    tagRoutes(routes)
  },
  ops: showOps,
  hello: showHello,
  behaviours: { markingUnclear },
}
