import { readFile } from 'node:fs/promises'
import type { Socket } from 'node:net'
import { run } from './run'

const hex = (port = 0) => port.toString(16).toUpperCase().padStart(4, '0')

/**
 * Whether the program at the other end of a local connection belongs to this system user. Resolves to false if that
 * can't be told, so ask while the connection is open.
 */
export async function isFromOwnUser({ remotePort, localPort }: Socket): Promise<boolean> {
  const user = String(process.getuid?.())
  try {
    if (process.platform !== 'linux') {
      // Each connection is listed as "n", its own end, "->" and the other end.
      const list = await run('lsof', '-nP', '-a', '-u', user, `-iTCP:${remotePort}`, '-Fn')
      return list.includes(`:${remotePort}->127.0.0.1:${localPort}`)
    }
    const table = await readFile('/proc/net/tcp', 'utf8')
    return table.split('\n').some(line => {
      const [, own, other, , , , , uid] = line.trim().split(/\s+/)
      return own?.endsWith(`:${hex(remotePort)}`) && other?.endsWith(`:${hex(localPort)}`) && uid === user
    })
  } catch (error) {
    console.error('[isFromOwnUser] exception:%s', (error as Error).message)
    return false
  }
}
