import { spawnSync } from 'node:child_process'

/**
 * Journeys run the built client, so rebuild it if the sources have changed. In a child process, because a
 * build inside the test runner overwrites the runner's environment.
 */
export function setup(): void {
  const { NODE_ENV: _, ...env } = process.env
  const build = ['--import', 'tsx', 'scripts/build.ts', '--if-changed']
  const { status } = spawnSync(process.execPath, build, { stdio: 'inherit', env })
  if (status !== 0) throw new Error('The client could not be built.')
}
