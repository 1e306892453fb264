import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { snapshotBuild } from './snapshot'

interface MacProfile {
  /** Becomes the client's home folder. */
  home: string
  /** Where the stand-in presentation program takes commands. */
  socket: string
}

/**
 * What a client that runs as on macOS finds on other systems: a home folder with an installed add-in, and
 * "osascript" in its folder "bin". Returns its environment.
 */
export function prepareMacProfile({ home, socket }: MacProfile): NodeJS.ProcessEnv {
  const library = join(home, 'Library')
  const addin = join(library, 'Group Containers/UBF8T346G9.Office/Lumora.ppam')
  // A journey may have removed the add-in.
  if (!existsSync(library)) {
    mkdirSync(join(library, 'Containers/com.microsoft.powerpoint/Data/Documents'), { recursive: true })
    mkdirSync(dirname(addin), { recursive: true })
    writeFileSync(addin, '')
  }

  const bin = join(home, 'bin')
  const script = `#!/bin/sh\nexec '${process.execPath}' '${join(snapshotBuild(), 'out/osascript/main.js')}' "$@"\n`
  mkdirSync(bin, { recursive: true })
  writeFileSync(join(bin, 'osascript'), script)
  chmodSync(join(bin, 'osascript'), 0o755)

  const { XDG_CONFIG_HOME, XAUTHORITY } = process.env
  return {
    HOME: home,
    LUMORA_POWERPOINT: socket,
    // Both are looked for below the home folder.
    XDG_CONFIG_HOME: XDG_CONFIG_HOME || join(homedir(), '.config'),
    XAUTHORITY: XAUTHORITY || join(homedir(), '.Xauthority'),
  }
}
