/*
 * Plugs the settings routes into the service as one area.
 */
import type { Area } from '../../core/area'
import { settingsRoutes } from './routes'

export const settings: Area = { routes: settingsRoutes }
