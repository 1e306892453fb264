/**
 * npm run pack: the client as it is installed, in out/pack. On Linux a folder with a program to start, which
 * needs Node and Chromium; on Windows and macOS the installers. Also the update package for installed
 * clients, and the signatures of what they install.
 */
import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { programFiles } from '../src/shared/manifest'
import { buildAll } from './build'
import { suppliedFiles } from './libraries'
import { installerConfig } from './pack/installer-config'
import { updateKeyFile } from './update-key'
import { packUpdate, signUpdate } from './update-package'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')

const launcher = `#!/bin/sh
resources=$(dirname "$(readlink -f "$0")")/resources
# An update that was interrupted between its two renames leaves only the backup.
[ -e "$resources/app" ] || mv "$resources/app.back" "$resources/app"
exec node --enable-source-maps "$resources/app/out/main/main.js" "$@"
`

/** Copies the built client into a folder, laid out as on Linux. Returns the main process's entry file. */
export function installInto(folder: string): string {
  const app = join(folder, 'resources/app')
  for (const entry of programFiles) cpSync(join(root, entry), join(app, entry), { recursive: true })
  for (const supplied of suppliedFiles()) {
    cpSync(join(root, supplied), join(folder, 'resources'), { recursive: true })
  }
  writeFileSync(join(folder, 'lumora'), launcher, { mode: 0o755 })
  return join(app, 'out/main/main.js')
}

const appleAccount = ['APPLE_ID', 'APPLE_APP_SPECIFIC_PASSWORD', 'APPLE_TEAM_ID']

async function pack(): Promise<void> {
  const unset = process.platform === 'darwin' ? appleAccount.filter(name => !process.env[name]) : []
  if (unset.length > 0) {
    console.error(`Macs refuse a client that Apple has not notarised. Please set ${unset.join(', ')}.`)
    process.exit(1)
  }
  if (process.platform === 'win32' && process.arch !== 'x64') {
    // Native modules are those that npm has installed for this Node.
    console.error(
      'The installer is for x64 processors. On this computer, please pack with the x64 version of Node.',
    )
    process.exit(1)
  }
  await buildAll({ force: true, product: true })
  const target = join(root, 'out/pack')
  rmSync(target, { recursive: true, force: true })
  mkdirSync(target, { recursive: true })

  writeFileSync(join(target, 'app.zip'), await packUpdate(root))
  if (process.platform === 'linux') installInto(join(target, 'Lumora'))
  else buildInstaller(target)
  if (process.exitCode) return
  const updates = readdirSync(target).filter(name => /\.exe$|^app\.zip$/.test(name))
  for (const file of updates.map(name => join(target, name))) {
    writeFileSync(`${file}.sig`, signUpdate(readFileSync(file), readFileSync(updateKeyFile(), 'utf8')))
  }
  console.log(`\nThe packed client is in ${target}`)
  if (!process.env['LUMORA_UPDATE_KEY']) {
    console.log(
      `LUMORA_UPDATE_KEY is not set: only clients that were packed in this checkout accept ${updates.join(' and ')} as an update.`,
    )
  }
}

function buildInstaller(target: string): void {
  const config = join(target, 'installer.json')
  writeFileSync(config, JSON.stringify(installerConfig(target), null, 2))
  // The shell would split a checkout's path at its spaces. Fetched on demand: it is large, and only installers need it.
  const builder = `npx --yes electron-builder@26.17.0 --config ${relative(root, config)} --publish never`
  const { status } = spawnSync(builder, { cwd: root, stdio: 'inherit', shell: true })
  process.exitCode = status ?? 1
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await pack()
