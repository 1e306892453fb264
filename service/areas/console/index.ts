/*
 * Adds the control calls and the service's state as one area.
 */
import type { Area } from '../../core/area'
import { controlRoutes, serviceState } from './routes'

export const serviceConsole: Area = { routes: controlRoutes, consoleState: serviceState }
