/*
 * Adds the routes for uploaded decks, papers and their folders.
 */
import type { Area } from '../../core/area'
import { uploadRoutes } from './routes'

export const uploadedDecks: Area = { routes: uploadRoutes }
