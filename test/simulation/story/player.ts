/** A process that plays lessons. Its parent sends it one seed after another. */
import type { AreaName } from '../areas'
import { play, type Failure } from './play'

export interface Task {
  seed: number
  areas: AreaName[]
}

export interface Played {
  seed: number
  failure?: Failure
  /** Of the process, in MB. */
  memory: number
}

process.on('message', async ({ seed, areas }: Task) => {
  const failure = await play(seed, areas)
  const memory = process.memoryUsage().rss / 1e6
  process.send!({ seed, failure, memory } satisfies Played)
})
