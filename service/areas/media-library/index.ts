/*
 * Makes the media routes an area without anything else.
 */
import type { Area } from '../../core/area'
import { mediaRoutes } from './routes'

export const mediaLibrary: Area = { routes: mediaRoutes }
