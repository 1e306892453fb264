import { existsSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'

let program: string | undefined

/** The nearest folder above the program's first file that has a package.json, as `electron .` takes it. */
export function programFolder(): string {
  return (program ??= findProgram(resolve(process.argv[1] ?? '.')))
}

function findProgram(script: string): string {
  for (let folder = dirname(script); folder !== dirname(folder); folder = dirname(folder)) {
    if (existsSync(join(folder, 'package.json'))) return folder
  }
  return dirname(script)
}

/** Folders such as Documents may be anywhere; the desktop keeps a list of them. */
function userFolder(kind: 'DESKTOP' | 'DOCUMENTS' | 'DOWNLOAD', usual: string): string {
  const fromEnvironment = process.env[`XDG_${kind}_DIR`]
  if (fromEnvironment) return fromEnvironment
  const home = homedir()
  try {
    const list = readFileSync(join(configFolder(), 'user-dirs.dirs'), 'utf8')
    const listed = new RegExp(`^XDG_${kind}_DIR="(.+)"$`, 'm').exec(list)?.[1]
    if (listed) return listed.replace('$HOME', home)
  } catch {
    // There is no user-dirs file: use the default.
  }
  return join(home, usual)
}

const configFolder = () => process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config')

export const systemFolders: Record<string, () => string> = {
  home: homedir,
  temp: tmpdir,
  appData: configFolder,
  desktop: () => userFolder('DESKTOP', 'Desktop'),
  documents: () => userFolder('DOCUMENTS', 'Documents'),
  downloads: () => userFolder('DOWNLOAD', 'Downloads'),
}
