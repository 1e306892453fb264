/*
 * Joins the danmu routes, socket ops and simulated behaviour into one area.
 */
import type { Area } from '../../core/area'
import { commenting } from './commenting'
import { danmuOf } from './danmu'
import { danmuOps } from './ops'
import { danmuRoutes } from './routes'

export const danmu: Area = {
  routes: danmuRoutes,
  ops: danmuOps,
  // Tells whoever connects midway whether danmu are on.
  hello: ({ lesson }) => ({ danmu: danmuOf(lesson).enabled }),
  behaviours: { commenting },
}
