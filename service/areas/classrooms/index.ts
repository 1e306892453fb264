/*
 * Adds the classroom calls and their seed data to the service.
 */
import type { Area } from '../../core/area'
import { classroomRoutes } from './routes'
import { seedClassrooms } from './seed'

export const classrooms: Area = { routes: classroomRoutes, seed: seedClassrooms }
