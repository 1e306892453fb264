import type { Area } from '../../core/area'
import { hosts } from '../../core/address'
import { speechConsoleRoutes } from './console'
import { speechRoutes } from './routes'
import { acceptSynthesis } from './synthesis'
import { acceptTranscription } from './transcription'

export const speech: Area = {
  routes(routes) {
    speechRoutes(routes)
    speechConsoleRoutes(routes)
  },
  hostSockets: {
    [hosts.transcription]: { '/api/ws/v1': acceptTranscription },
    [hosts.speechSynthesis]: { '/ws/v1': acceptSynthesis },
  },
}
