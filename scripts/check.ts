/**
 * npm run check -- [--fix]: the quick check before a commit. Formatting and lint of the files that differ from
 * main, the types of the whole project, incrementally, and whether each text and icon is there.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { parseArgs } from 'node:util'
import { runTool } from './run-tool'

const git = (...args: string[]) => execFileSync('git', args, { encoding: 'utf8' }).split('\0')

/** Commits on a local `main` count until they are pushed. A repository can also be without a remote, or without `main`. */
const base = ['origin/main', 'main', 'HEAD'].find(
  name => spawnSync('git', ['merge-base', name, 'HEAD']).status === 0,
)!

const { fix } = parseArgs({ options: { fix: { type: 'boolean' } } }).values
const changed = [
  ...git('diff', '-z', '--name-only', '--merge-base', base),
  ...git('ls-files', '-z', '--others', '--exclude-standard'),
].filter(file => existsSync(file))
const code = changed.filter(file => /\.(m?js|ts|vue)$/.test(file))

/** In sequence, because both may rewrite the same file. */
async function lintAndFormat(): Promise<boolean> {
  const linted = code.length === 0 || (await runTool('lint', 'eslint', [...(fix ? ['--fix'] : []), ...code]))
  const options = [fix ? '--write' : '--check', '--ignore-unknown', '--log-level=warn']
  const formatted = changed.length === 0 || (await runTool('format', 'prettier', [...options, ...changed]))
  if (!formatted && !fix) console.log('To format them: npm run check -- --fix')
  return linted && formatted
}

const results = await Promise.all([
  lintAndFormat(),
  runTool('types: main process and service', 'tsc', ['-p', 'tsconfig.node.json']),
  runTool('types: scripts and journeys', 'tsc', ['-p', 'tsconfig.tools.json']),
  runTool('types: pages', 'vue-tsc', ['-p', 'tsconfig.web.json']),
  runTool('texts and icons', 'vitest', [
    'run',
    '--project=unit',
    '--reporter=dot',
    'dictionaries',
    'scripts/icons',
  ]),
])
process.exitCode = results.every(Boolean) ? 0 : 1
