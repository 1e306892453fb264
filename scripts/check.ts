/**
 * npm run check -- [--fix]: the quick check before a commit. Formatting and lint of the files that differ from
 * main, and the types of the whole project, incrementally.
 */
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { parseArgs } from 'node:util'
import { runTool } from './run-tool'

const git = (...args: string[]) => execFileSync('git', args, { encoding: 'utf8' }).split('\0')

const { fix } = parseArgs({ options: { fix: { type: 'boolean' } } }).values
const changed = [
  ...git('diff', '-z', '--name-only', '--merge-base', 'main'),
  ...git('ls-files', '-z', '--others', '--exclude-standard'),
].filter(file => existsSync(file))
const code = changed.filter(file => /\.(m?js|ts|vue)$/.test(file))

/** In sequence, because both may rewrite the same file. */
async function lintAndFormat(): Promise<boolean> {
  const linted = code.length === 0 || (await runTool('lint', 'eslint', [...(fix ? ['--fix'] : []), ...code]))
  const options = [fix ? '--write' : '--check', '--ignore-unknown', '--log-level=warn']
  const formatted = changed.length === 0 || (await runTool('format', 'prettier', [...options, ...changed]))
  return linted && formatted
}

const results = await Promise.all([
  lintAndFormat(),
  runTool('types: main process and service', 'tsc', ['-p', 'tsconfig.node.json']),
  runTool('types: scripts and journeys', 'tsc', ['-p', 'tsconfig.tools.json']),
  runTool('types: pages', 'vue-tsc', ['-p', 'tsconfig.web.json']),
])
process.exitCode = results.every(Boolean) ? 0 : 1
