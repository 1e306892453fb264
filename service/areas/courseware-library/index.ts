/*
 * Hands the library's routes to the service as one area.
 */
import type { Area } from '../../core/area'
import { libraryRoutes } from './routes'

export const coursewareLibrary: Area = { routes: libraryRoutes }
