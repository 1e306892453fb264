import { once } from 'node:events'
import { connect, createServer, type AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

/** Passes connections on to the service's port, at a limited number of bytes per second. */
export async function startLine(port: number) {
  let rate = Infinity
  const server = createServer(async socket => {
    const service = connect(port, '127.0.0.1')
    service.pipe(socket)
    socket.on('error', () => {})
    service.on('error', () => {}).once('close', () => socket.destroy())
    try {
      for await (const piece of socket as AsyncIterable<Buffer>) {
        service.write(piece)
        await sleep((1000 * piece.length) / rate)
      }
    } catch {
      // One side has gone.
    }
    service.end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    port: (server.address() as AddressInfo).port,
    limit: (bytesPerSecond: number) => void (rate = bytesPerSecond),
    close: () => void server.close(),
  }
}
