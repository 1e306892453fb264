/**
 * npm test: all checks and all tests.
 * npm test -- AREA…: only the tests that have a folder named AREA in their path, or whose file name starts with it.
 */
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join, sep } from 'node:path'
import { parseArgs } from 'node:util'
import { testFolders } from '../vitest.config'
import { buildAll } from './build'
import { runScript, runTool } from './run-tool'

function testFilesOf(area: string): string[] {
  const isInArea = (file: string) =>
    new RegExp(`/${area}(/|[.-][^/]*$)`).test(`/${file.replaceAll(sep, '/')}`)
  return readdirSync('.')
    .filter(name => [...testFolders.unit, testFolders.journeys].includes(name))
    .flatMap(folder =>
      readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(file => join(folder, file)),
    )
    .filter(file => file.endsWith('.test.ts') && isInArea(file))
}

async function testAreas(areas: string[]): Promise<boolean> {
  const unknown = areas.find(area => !/^[\w/-]+$/.test(area) || testFilesOf(area).length === 0)
  if (unknown !== undefined) {
    const folders = readdirSync(testFolders.journeys, { withFileTypes: true }).filter(one =>
      one.isDirectory(),
    )
    console.error(
      `No tests for "${unknown}". Areas with journeys: ${folders.map(one => one.name).join(', ')}`,
    )
    return false
  }
  return runTool(`tests of ${areas.join(', ')}`, 'vitest', ['run', ...areas.flatMap(testFilesOf)])
}

/** Some are always the same, the others are the commit's own: they bring up what nobody has thought of. */
async function testLessons(): Promise<boolean> {
  const tree = spawnSync('git', ['rev-parse', 'HEAD^{tree}'], { encoding: 'utf8' }).stdout ?? ''
  const results = [await runTool('a lesson played twice', 'vitest', ['run', '--project', 'simulation'])]
  for (const [seed, lessons] of [
    [1, 4],
    [Number.parseInt(tree.slice(0, 7), 16) || 5, 4],
  ]) {
    const choice = ['--seed', `${seed}`, '--lessons', `${lessons}`, '--players', '2']
    results.push(await runScript('lessons', ['scripts/run.mjs', 'simulate', ...choice]))
  }
  return results.every(Boolean)
}

async function testEverything(): Promise<boolean> {
  // It takes longest and uses one core, so the journeys don't wait for it.
  const lint = runTool('lint', 'eslint', ['.', '--cache', '--cache-location', '.cache/eslint'])
  const results = await Promise.all([
    runTool('format', 'prettier', ['--check', '.', '--cache', '--cache-location', '.cache/prettier']),
    runTool('types: main process and service', 'tsc', ['-p', 'tsconfig.node.json']),
    runTool('types: scripts and journeys', 'tsc', ['-p', 'tsconfig.tools.json']),
    runTool('types: pages', 'vue-tsc', ['-p', 'tsconfig.web.json']),
    runTool('unit tests', 'vitest', ['run', '--project', 'unit']),
    testLessons(),
    buildAll().then(
      () => true,
      error => console.error(error),
    ),
  ])
  results.push(await runTool('journeys', 'vitest', ['run', '--project', 'journeys']), await lint)
  return results.every(Boolean)
}

const areas = parseArgs({ allowPositionals: true }).positionals
const passed = await (areas.length > 0 ? testAreas(areas) : testEverything())
process.exitCode = passed ? 0 : 1
