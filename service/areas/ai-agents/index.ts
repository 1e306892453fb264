/*
 * Joins the agents, the chat and the console calls into one area with its seed.
 */
import type { Area } from '../../core/area'
import { chatRoutes } from './chat-routes'
import { agentConsole } from './console'
import { agentRoutes } from './routes'
import { seedAgents } from './seed'

export const aiAgents: Area = {
  routes(routes) {
    agentRoutes(routes)
    chatRoutes(routes)
    agentConsole(routes)
  },
  seed: seedAgents,
}
