/*
 * Offers the exercise routes as an area of their own.
 */
import type { Area } from '../../core/area'
import { exerciseRoutes } from './routes'

export const exerciseLibrary: Area = { routes: exerciseRoutes }
