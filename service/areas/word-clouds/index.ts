/*
 * Adds the word cloud routes and relays a teacher's showwordcloud message.
 */
import type { Area } from '../../core/area'
import { wordCloudRoutes } from './routes'

export const wordClouds: Area = {
  routes: wordCloudRoutes,
  ops: ops => ops.relayFrom('teacher', 'showwordcloud'),
}
