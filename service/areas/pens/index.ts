/*
 * Joins the routes for pens and for dot-matrix paper with their seed.
 */
import type { Area } from '../../core/area'
import { paperRoutes } from './paper'
import { penRoutes } from './routes'
import { seedPens } from './seed'

export const pens: Area = {
  routes(routes) {
    penRoutes(routes)
    paperRoutes(routes)
  },
  seed: seedPens,
}
