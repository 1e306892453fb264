import type { Area } from '../../core/area'
import { classConsoleState, classRoutes } from './routes'

/** A class that acts by itself. What its students do comes from the other areas' `behaviours`. */
export const simulatedClass: Area = { routes: classRoutes, consoleState: classConsoleState }
