import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Server } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import koffi from 'koffi'

/** Passes connections on to the service's port, at a limited number of bytes per second. */
export async function startLine(port: number, bytesPerSecond: number) {
  let carried = 0
  const server = createServer({ highWaterMark: 2048 }, async socket => {
    const service = connect(port, '127.0.0.1')
    service.pipe(socket)
    socket.on('error', () => {})
    service.on('error', () => {}).once('close', () => socket.destroy())
    let free = Date.now()
    try {
      for await (const piece of socket as AsyncIterable<Buffer>) {
        service.write(piece)
        carried += piece.length
        free = Math.max(free, Date.now() - 50) + (1000 * piece.length) / bytesPerSecond
        await sleep(free - Date.now())
      }
    } catch {
      // One side has gone.
    }
    service.end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  keepLittle(server)
  return {
    port: (server.address() as AddressInfo).port,
    /** The bytes that have gone to the service. */
    carried: () => carried,
    close: () => void server.close(),
  }
}

/** By default the system takes megabytes that a slow line would not have carried yet. Node has no setting for it. */
function keepLittle(server: Server): void {
  const setOption = koffi
    .load('libc.so.6')
    .func('int setsockopt(int socket, int level, int option, const int *value, uint32_t size)')
  const [SOL_SOCKET, SO_RCVBUF] = [1, 8]
  const { fd } = (server as unknown as { _handle: { fd: number } })._handle
  if (setOption(fd, SOL_SOCKET, SO_RCVBUF, [4096], 4) !== 0)
    throw new Error('The buffer can’t be made smaller.')
}
