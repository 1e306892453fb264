/*
 * Bundles lesson routes, socket operations, seed data and console state into one area; the four
 * route groups register on the same router, one after another.
 */
import type { Area } from '../../core/area'
import { lessonConsoleState } from './console'
import { lessonOps } from './ops'
import { lessonRecordRoutes } from './record-routes'
import { reminderRoutes } from './reminder'
import { lessonRoutes } from './routes'
import { seedLessons } from './seed'
import { takeOverRoutes } from './take-over'

export const lessons: Area = {
  routes(routes) {
    lessonRoutes(routes)
    lessonRecordRoutes(routes)
    reminderRoutes(routes)
    takeOverRoutes(routes)
  },
  ops: lessonOps,
  seed: seedLessons,
  consoleState: lessonConsoleState,
}
