import type { EngineCreation, RtcEngine } from './engine-types'

export const engineFactory = {
  sharedInstance(_creation: EngineCreation): RtcEngine {
    throw new Error('The live engine is not available')
  },
  destroy(): void {},
}
