import { WebSocket } from 'ws'
import type { ClientUnderTest } from '../../test/support/client'
import { waitFor } from '../../test/support/waiting'

/** Environment of a client whose main process can be asked with `inMainProcess`. */
export const inspectable = { NODE_OPTIONS: '--inspect-port=0' }

/** The inspector reports its address only when it opens. */
const addresses = new WeakMap<object, string>()

function openInspector({ launched, output }: ClientUnderTest): Promise<string> {
  const before = output.length
  launched.process.kill('SIGUSR1')
  const address = () => output.slice(before).map(line => /ws:\/\/\S+/.exec(line)?.[0])
  return waitFor(() => address().find(Boolean), 'the inspector')
}

/** Evaluates an expression in the client's main process, after a garbage collection. */
export async function inMainProcess<T>(client: ClientUnderTest, expression: string): Promise<T> {
  const { process: main } = client.launched
  const address = addresses.get(main) ?? (await openInspector(client))
  addresses.set(main, address)
  const socket = new WebSocket(address)
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  let calls = 0
  const call = (method: string, params: object = {}) =>
    new Promise<{ result: { value: T } }>(resolve => {
      const id = ++calls
      socket.on('message', data => {
        const reply = JSON.parse((data as Buffer).toString()) as { id: number; result: never }
        if (reply.id === id) resolve(reply.result)
      })
      socket.send(JSON.stringify({ id, method, params }))
    })
  try {
    await call('HeapProfiler.enable')
    await call('HeapProfiler.collectGarbage')
    return (await call('Runtime.evaluate', { expression, returnByValue: true })).result.value
  } finally {
    socket.close()
  }
}
