import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Listener } from './listener'

const maxRemembered = 3

/**
 * Listens on the same port as the last start with this data folder, so that open phone and console tabs keep
 * working. If that port is taken, a new one is remembered as the next choice.
 */
export async function listenOnUsualPort(
  dataFolder: string,
  listen: (port: number) => Promise<Listener>,
): Promise<Listener> {
  const file = join(dataFolder, 'ports.txt')
  const text = await readFile(file, 'utf8').catch(() => '')
  const ports = text
    .split('\n')
    .map(Number)
    .filter(port => port > 0)
  for (const port of ports) {
    const listener = await listen(port).catch(() => undefined)
    if (listener) return listener
  }
  const listener = await listen(0)
  await writeFile(file, [...ports.slice(0, maxRemembered - 1), listener.port].join('\n'))
  return listener
}
