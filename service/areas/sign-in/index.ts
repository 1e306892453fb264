/*
 * Registers the sign-in routes with their console counterparts, and supplies the console's sign-in
 * state.
 */
import type { Area } from '../../core/area'
import { signInConsoleRoutes, signInConsoleState } from './console'
import { signInRoutes } from './routes'

export const signIn: Area = {
  routes(routes) {
    signInRoutes(routes)
    signInConsoleRoutes(routes)
  },
  consoleState: signInConsoleState,
}
