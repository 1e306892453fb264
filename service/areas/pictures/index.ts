/*
 * Registers the generated pictures as an area without a seed.
 */
import type { Area } from '../../core/area'
import { pictureRoutes } from './routes'

export const pictures: Area = { routes: pictureRoutes }
