/*
 * Registers the guest routes and the director lesson routes as one area.
 */
import type { Area } from '../../core/area'
import { guestRoutes } from './guest-routes'
import { directorLessonRoutes } from './lesson-routes'

export const directorLessons: Area = {
  routes(routes) {
    guestRoutes(routes)
    directorLessonRoutes(routes)
  },
}
