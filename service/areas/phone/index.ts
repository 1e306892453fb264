/*
 * Registers the phone page's calls as an area without a seed.
 */
import type { Area } from '../../core/area'
import { phoneRoutes } from './routes'

export const phone: Area = { routes: phoneRoutes }
