/*
 * Joins the study-task routes and the `studying` behaviour into one area.
 */
import type { Area } from '../../core/area'
import { studyTaskRoutes } from './routes'
import { studying } from './studying'

export const studyTasks: Area = { routes: studyTaskRoutes, behaviours: { studying } }
