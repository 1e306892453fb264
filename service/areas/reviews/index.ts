import type { Area } from '../../core/area'
import { reviewing } from './reviewing'
import { reviewRoutes } from './routes'

/** Students grade each other's short answers. */
export const reviews: Area = { routes: reviewRoutes, behaviours: { reviewing } }
