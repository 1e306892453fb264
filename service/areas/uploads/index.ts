/*
 * Adds the routes that issue tokens for the object storage.
 */
import type { Area } from '../../core/area'
import { uploadRoutes } from './routes'

export const uploads: Area = { routes: uploadRoutes }
