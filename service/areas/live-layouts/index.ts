/*
 * Lets a signed-in person read and save their live layout template; a request without a body is
 * saved as an empty object.
 */
import type { Area } from '../../core/area'
import { liveTemplateOf, saveTemplate } from './templates'

export const liveLayouts: Area = {
  routes(routes) {
    // A preset is made outside any lesson.
    routes.signedIn('GET', '/api/v3/lesson/live/config', ({ world, person }) => liveTemplateOf(world, person))

    routes.signedIn('POST', '/api/v3/lesson/live/config', ({ world, person, request }) => {
      saveTemplate(world, person, request.body ?? {})
    })
  },
}
