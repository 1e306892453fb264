/*
 * Joins the post routes, socket operations and simulated behaviour into one area.
 */
import type { Area } from '../../core/area'
import { postOps } from './ops'
import { posting } from './posting'
import { postRoutes } from './routes'

export const posts: Area = { routes: postRoutes, ops: postOps, behaviours: { posting } }
