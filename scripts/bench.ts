/**
 * npm run bench -- [AREA…]: how fast and how large the client is, mostly as ratios, so that a busy machine
 * does not matter. Each area updates its own rows of docs/performance.md.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { areas } from './bench/index'
import type { Figure } from './bench/measure'
import { rowsOf, withRows } from './bench/report'
import { buildAll } from './build'
import { launchService } from './launch'

const reportFile = 'docs/performance.md'

async function measureArea(name: string): Promise<Figure[]> {
  const { measure } = await areas[name]!()
  const folder = await mkdtemp(join(tmpdir(), 'lumora-bench-'))
  const service = await launchService(join(folder, 'service'))
  try {
    return await measure({ folder, service })
  } finally {
    await service.stop()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

const requested = process.argv.slice(2)
const unknown = requested.filter(name => !Object.hasOwn(areas, name))
if (unknown.length > 0) {
  console.error(`Unknown area: ${unknown.join(', ')}. The areas are: ${Object.keys(areas).join(', ')}.`)
  process.exit(1)
}

await buildAll()
for (const name of requested.length > 0 ? requested : Object.keys(areas)) {
  try {
    const rows = rowsOf(name, await measureArea(name))
    console.log(rows.join('\n'))
    await writeFile(reportFile, withRows(await readFile(reportFile, 'utf8'), name, rows))
  } catch (error) {
    console.error(`Measuring ${name} failed:`, error)
    process.exitCode = 1
  }
}
