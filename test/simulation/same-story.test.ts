/*
 * Plays one seed twice in a row and compares the sentences and log lines.
 */
import { expect, it } from 'vitest'
import { buildPrograms } from './programs/programs'
import { play } from './story/play'

it('tells the same story for the same seed, to the millisecond', async () => {
  await buildPrograms()
  const tell = async (seed: number) => {
    const lines: string[] = []
    await play(seed, [], {
      shorten: false,
      onEnd: ({ told, world }) => lines.push(...told, ...world.log),
    })
    // Folder suffixes may differ from one telling to the next, so they are masked.
    return lines.join('\n').replaceAll(/lumora-simulation-\w+|disk-\w+/g, 'folder')
  }
  const first = await tell(7)
  expect(await tell(7)).toBe(first)
})
