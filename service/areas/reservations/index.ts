/*
 * Joins the reservation routes and their seeding into one area.
 */
import type { Area } from '../../core/area'
import { reservationRoutes } from './routes'
import { seedReservations } from './seed'

export const reservations: Area = { routes: reservationRoutes, seed: seedReservations }
