import { spawnSync } from 'node:child_process'

/**
 * Journeys run what is built: make sure that it is today's. In a process of its own, because a build inside
 * the test runner takes over its environment.
 */
export function setup(): void {
  const { NODE_ENV: _, ...env } = process.env
  const build = ['--import', 'tsx', 'scripts/build.ts', '--if-changed']
  const { status } = spawnSync(process.execPath, build, { stdio: 'inherit', env })
  if (status !== 0) throw new Error('The client could not be built.')
}
