/*
 * Joins the home page's routes and its first notices into one area.
 */
import type { Area } from '../../core/area'
import { homeRoutes } from './routes'
import { seedNotices } from './seed'

export const home: Area = { routes: homeRoutes, seed: seedNotices }
