/*
 * Joins the boards' HTTP routes and lesson messages into one area.
 */
import type { Area } from '../../core/area'
import { boardOps } from './ops'
import { boardRoutes } from './routes'

export const boards: Area = { routes: boardRoutes, ops: boardOps }
