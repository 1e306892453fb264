/*
 * Uses real sockets to check both ends of the wait: a server starts listening once its port is
 * free, and one closed meanwhile stays silent.
 */
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { expect, it, vi } from 'vitest'
import { listenWhenFree } from './listen'

it('listens once the other client has gone, and not after it was closed', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const other = createServer().listen(0, '127.0.0.1')
  await once(other, 'listening')
  const address = { port: (other.address() as AddressInfo).port, host: '127.0.0.1' }

  const [server, closed] = [createServer(), createServer()]
  // Only timeouts are faked, so socket events still arrive while the pending retries wait for
  // `runAllTimers`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  for (const each of [server, closed]) {
    listenWhenFree(each, address)
    await new Promise(failed => each.once('error', failed))
  }
  closed.close()
  other.close()
  await once(other, 'close')
  vi.runAllTimers()
  vi.useRealTimers()
  await once(server, 'listening')
  expect(closed.listening).toBe(false)
  server.close()
})
