import { createServer as createHttpServer, type RequestListener } from 'node:http'
import { createServer as createHttpsServer } from 'node:https'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import type { IncomingMessage } from 'node:http'
import type { Certificate } from './certificate'

export interface Listener {
  port: number
  close(): Promise<void>
}

export interface ListenerHandlers {
  request: RequestListener
  upgrade: (request: IncomingMessage, socket: Duplex, head: Buffer) => void
  rtmp: (socket: Socket) => void
}

const tlsHandshake = 0x16
const rtmpHandshake = 0x03

/**
 * One port for both kinds of caller: the client speaks TLS to the service's host names, a test or an
 * ordinary browser opens http://127.0.0.1:PORT without any certificate. The first byte tells them apart, and
 * also a push over RTMP.
 */
export async function listen(
  port: number,
  certificate: Certificate,
  handlers: ListenerHandlers,
): Promise<Listener> {
  const plain = createHttpServer(handlers.request)
  const secure = createHttpsServer({ key: certificate.key, cert: certificate.cert }, handlers.request)
  for (const server of [plain, secure]) {
    server.on('upgrade', handlers.upgrade)
    server.keepAliveTimeout = 90_000 // longer than any held request, so no connection closes under one
    server.requestTimeout = 0 // uploads take as long as they take
  }

  const open = new Set<Socket>()
  const front: Server = createServer(socket => {
    open.add(socket)
    socket.once('close', () => open.delete(socket))
    socket.on('error', () => socket.destroy())
    socket.once('readable', () => {
      const first = socket.read(1) as Buffer | null
      if (!first) return
      socket.unshift(first)
      if (first[0] === rtmpHandshake) return handlers.rtmp(socket)
      const server = first[0] === tlsHandshake ? secure : plain
      server.emit('connection', socket)
    })
  })
  await new Promise<void>((resolve, reject) => {
    front.once('error', reject)
    front.listen(port, '127.0.0.1', 1024, resolve)
  })

  return {
    port: (front.address() as AddressInfo).port,
    async close() {
      const closed = new Promise<void>(resolve => front.close(() => resolve()))
      for (const socket of open) socket.destroy()
      await closed
    },
  }
}
