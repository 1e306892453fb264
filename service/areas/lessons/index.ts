import type { Area } from '../../core/area'
import { lessonConsoleState } from './console'
import { lessonOps } from './ops'
import { lessonRecordRoutes } from './record-routes'
import { lessonRoutes } from './routes'
import { seedLessons } from './seed'

export const lessons: Area = {
  routes(routes) {
    lessonRoutes(routes)
    lessonRecordRoutes(routes)
  },
  ops: lessonOps,
  seed: seedLessons,
  consoleState: lessonConsoleState,
}
