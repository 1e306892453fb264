import { setMaxListeners } from 'node:events'
import type { Area } from './area'
import type { Journal } from './journal'
import { LessonSockets } from './lesson-sockets'
import { emptyWorld, type World } from './world'

/** One edition of the service: a freshly seeded world and its lesson sockets. A reset replaces it. */
export class Edition {
  readonly world: World
  readonly sockets: LessonSockets
  private readonly lifetime = new AbortController()

  constructor(index: number, host: string, areas: readonly Area[], journal: Journal) {
    setMaxListeners(0, this.lifetime.signal)
    this.world = emptyWorld(index, host, this.lifetime.signal)
    const now = Date.now()
    for (const area of areas) area.seed?.(this.world, now)
    this.sockets = new LessonSockets(this.world, areas, journal)
  }

  discard(): void {
    this.lifetime.abort()
    this.sockets.cut()
  }
}
