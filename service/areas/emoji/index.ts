/*
 * Joins the emoji call with the `reacting` behaviour of simulated students.
 */
import type { Area } from '../../core/area'
import { reacting } from './reacting'
import { emojiRoutes } from './routes'

export const emoji: Area = { routes: emojiRoutes, behaviours: { reacting } }
