import { buildAll } from '../scripts/build'

/** Journeys run what is built: make sure that it is today's. */
export const setup = () => buildAll()
