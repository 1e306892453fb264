/*
 * Joins the member lists and the rollcall messages into one area.
 */
import type { Area } from '../../core/area'
import { rollcallOps } from './rollcall'
import { memberRoutes } from './routes'

export const members: Area = { routes: memberRoutes, ops: rollcallOps }
