/** A process that plays lessons. Its parent sends it one seed after another. */
import type { AreaName } from '../areas'
import { play, type Failure } from './play'

export interface Task {
  seed: number
  areas: AreaName[]
  story?: string
}

export interface Played {
  seed: number
  failure?: Failure
  /** Of the process, in MB. */
  memory: number
}

/** What happens in the lesson now. A player that is silent for long hangs. */
export interface Told {
  told: string
}

process.on('message', async ({ seed, areas, story }: Task) => {
  const onTold = (told: string) => process.send!({ told } satisfies Told)
  const failure = await play(seed, areas, { story, onTold })
  const memory = process.memoryUsage().rss / 1e6
  process.send!({ seed, failure, memory } satisfies Played)
})
