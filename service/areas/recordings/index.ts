/*
 * Makes the recording routes available as an area, without seed data.
 */
import type { Area } from '../../core/area'
import { recordingRoutes } from './routes'

export const recordings: Area = { routes: recordingRoutes }
