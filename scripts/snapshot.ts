/**
 * Clients and services run from a snapshot of the build, so that a rebuild cannot take files away under them.
 * A snapshot consists of hard links and is removed once the process that made it has ended.
 */
import { programFiles } from '../src/shared/manifest'
import { standInOutputs } from './stand-ins'
import {
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const snapshots = join(root, '.cache/snapshots')

let latest: { build: string; folder: string } | undefined

/** Returns a folder that is laid out like the project's root, with the current build in it. */
export function snapshotBuild(): string {
  const build = currentBuild()
  if (latest?.build !== build) latest = { build, folder: takeSnapshot() }
  return latest.folder
}

/** Changes with each build: a target's stamp is removed when its build starts, and written when it ends. */
const currentBuild = (): string =>
  readdirSync(join(root, 'out/stamps'))
    .map(name => `${name} ${statSync(join(root, 'out/stamps', name)).mtimeMs}`)
    .join()

function takeSnapshot(): string {
  mkdirSync(snapshots, { recursive: true })
  for (const name of readdirSync(snapshots).filter(name => !isRunning(parseInt(name)))) {
    try {
      rmSync(join(snapshots, name), { recursive: true, force: true })
    } catch {
      // Still in use, or another process is removing it. The next start tries again.
    }
  }
  const folder = mkdtempSync(join(snapshots, `${process.pid}-`))
  for (const path of [...programFiles, ...standInOutputs]) {
    if (existsSync(join(root, path))) link(join(root, path), join(folder, path))
  }
  return folder
}

function link(source: string, target: string): void {
  if (statSync(source).isDirectory()) {
    for (const name of readdirSync(source)) link(join(source, name), join(target, name))
  } else {
    mkdirSync(dirname(target), { recursive: true })
    try {
      linkSync(source, target)
    } catch {
      // Some file systems have no hard links.
      copyFileSync(source, target)
    }
  }
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
