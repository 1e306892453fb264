import { createHash } from 'node:crypto'
import { chmodSync, lstatSync, mkdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

const name = 'lumoAppPipe'
/** The kernel's limit is 104 to 108 bytes. */
const maxSocketPath = 100

/** Where the add-in finds the client: a named pipe on Windows, elsewhere a Unix socket per user-data folder. */
export function pipePath(userData: string): string {
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const path = join(userData, 'addin', name)
  if (Buffer.byteLength(path) <= maxSocketPath) return path
  const hash = createHash('sha256').update(`${process.getuid?.()} ${userData}`).digest('hex')
  return join(tmpdir(), `lumora-${hash.slice(0, 16)}`, name)
}

/** Makes the socket's folder private to this system user, and removes the socket of a client that was killed. */
export function preparePipe(path: string): void {
  if (process.platform === 'win32') return
  const folder = dirname(path)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const stats = lstatSync(folder)
  if (!stats.isDirectory() || stats.uid !== process.getuid?.()) throw new Error(`${folder} is not ours`)
  chmodSync(folder, 0o700)
  rmSync(path, { force: true })
}

/**
 * Windows lets every user open a pipe for reading, but only its owner and administrators for writing. So a peer
 * is trusted there only once it has written something.
 */
export const trustsSilentPeers = process.platform !== 'win32'
