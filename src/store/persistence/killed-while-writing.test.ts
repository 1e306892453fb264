/*
 * Builds the endless writer into a plain script, then starts and kills it repeatedly to check that
 * the state file is still whole. The build has to finish first, because each round runs writer.mjs
 * from the temporary folder. Five lanes run side by side, each on its own file, and carry the last
 * count from round to round.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createMasterStore } from '../master'

const folder = mkdtempSync(join(tmpdir(), 'lumora-store-'))
afterAll(() => rmSync(folder, { recursive: true }))

beforeAll(() =>
  build({
    configFile: false,
    logLevel: 'warn',
    resolve: { alias: { '@': resolve('src') } },
    build: {
      ssr: 'src/store/persistence/endless-writer.ts',
      outDir: folder,
      emptyOutDir: true,
      rolldownOptions: { output: { entryFileNames: 'writer.mjs' } },
    },
  }),
)

/** Kills ten writers of one file in turn, each after a different delay, and returns their last counts. */
async function killTen(file: string): Promise<number> {
  let count = 0
  for (let kill = 0; kill < 10; kill++) {
    const writer = spawn(process.execPath, [join(folder, 'writer.mjs'), file])
    const [loaded] = await once(writer.stdout, 'data')
    // The writer first prints the count it loaded: 0 without a file, later the value read below
    // after the previous kill.
    expect(Number(loaded)).toBe(count)
    await new Promise(resolve => setTimeout(resolve, Math.random() * 50))
    writer.kill('SIGKILL')
    await once(writer, 'exit')

    const { speakerVolume, microphoneVolume } = createMasterStore({ file }).state.normalSet
    // One dispatch sets both volumes, so a difference would mean parts of two states.
    expect(microphoneVolume).toBe(speakerVolume)
    expect(Number(speakerVolume)).toBeGreaterThanOrEqual(count)
    count = Number(speakerVolume)
  }
  return count
}

it('finds a whole state, never an older one, each of 50 times that a writing process was killed', async () => {
  const counts = await Promise.all([1, 2, 3, 4, 5].map(lane => killTen(join(folder, `${lane}.json`))))
  expect(Math.max(...counts)).toBeGreaterThan(0)
})
