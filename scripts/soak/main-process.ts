/*
 * Finds processes through Linux's /proc and evaluates expressions in a client's main process over
 * Node's inspector. The client must have been launched with the environment made here, which sets
 * the inspector's port without opening it. A signal opens it later, and the port is read back from
 * the launch plan. The process is looked up anew for each request, so a restarted client is found
 * under its new id.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { WebSocket } from 'ws'
import type { ClientUnderTest } from '../../test/support/client'
import { waitFor } from '../../test/support/waiting'
import { freePort } from '../launch'

/** Environment of a client whose main process can be asked with `inMainProcess`. */
export const inspectable = async () => ({ NODE_OPTIONS: `--inspect-port=${await freePort()}` })

export function runningProcesses(): { pid: number; command: string }[] {
  return readdirSync('/proc')
    .filter(name => /^\d+$/.test(name) && Number(name) !== process.pid)
    .flatMap(pid => {
      try {
        // Each argument ends with a NUL, so after this each is followed by a space. Searches that
        // end in a space thus match the end of an argument, and a profile's path does not match a
        // longer one.
        const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ')
        return [{ pid: Number(pid), command }]
      } catch {
        return [] // it has just ended
      }
    })
}

/** The process id. After a crash the add-in may have started the client again, before it could relaunch itself. */
export function mainProcessOf({ profile }: ClientUnderTest): number {
  // Throws while the client is down, so callers have to expect that between a crash and the
  // restart.
  const main = runningProcesses().find(
    ({ command }) => command.includes('/main.js ') && command.includes(`=${profile}/client `),
  )
  if (!main) throw new Error('The client is not running.')
  return main.pid
}

async function openInspector(client: ClientUnderTest): Promise<string> {
  const port = /--inspect-port=(\d+)/.exec(client.launched.plan.env['NODE_OPTIONS']!)![1]
  // Node opens its inspector on this signal.
  process.kill(mainProcessOf(client), 'SIGUSR1')
  const targets = () =>
    fetch(`http://127.0.0.1:${port}/json/list`)
      .then(reply => reply.json() as Promise<{ webSocketDebuggerUrl: string }[]>)
      .catch(() => [])
  // Until the port listens, the fetch fails and gives an empty list, and so the question is asked
  // again.
  return waitFor(async () => (await targets())[0]?.webSocketDebuggerUrl, 'the inspector')
}

/** Evaluates an expression in the client's main process, after a garbage collection. */
export async function inMainProcess<T>(client: ClientUnderTest, expression: string): Promise<T> {
  const socket = new WebSocket(await openInspector(client))
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  let calls = 0
  const call = (method: string, params: object = {}) =>
    new Promise<{ result: { value: T } }>(resolve => {
      const id = ++calls
      socket.on('message', data => {
        const reply = JSON.parse((data as Buffer).toString()) as { id: number; result: never }
        // Replies are matched by id, because every call's listener stays on the socket and sees
        // the replies to later calls and the inspector's events too.
        if (reply.id === id) resolve(reply.result)
      })
      socket.send(JSON.stringify({ id, method, params }))
    })
  try {
    await call('HeapProfiler.enable')
    await call('HeapProfiler.collectGarbage')
    // The value comes back as a JSON copy, so the expression has to give plain data.
    return (await call('Runtime.evaluate', { expression, returnByValue: true })).result.value
  } finally {
    socket.close()
  }
}
