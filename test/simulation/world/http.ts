/*
 * Carries calls between programs over the socket functions it is given, without HTTP's own text
 * format. The caller's method, address and body travel as one JSON object, the status and body of
 * the answer come back as another, and the caller then destroys its socket. Headers travel in
 * neither direction.
 */
import { EventEmitter } from 'node:events'
import { Readable, type Duplex } from 'node:stream'
import type { netModule } from './pipes'

interface Message {
  method?: string
  url?: string
  status?: number
  body: string
}

const readable = (text: string) => Readable.from(text ? [Buffer.from(text)] : [])

/** Node's `http` for programs of one computer that call each other. Each message is one piece of JSON on a connection. */
export function httpModule({ createServer, connect }: ReturnType<typeof netModule>['module']) {
  // `once` takes just the first piece, so a message has to arrive whole in it.
  const read = (socket: Duplex, use: (message: Message) => void) =>
    socket.once('data', (piece: Buffer) => use(JSON.parse(piece.toString()) as Message))

  return {
    createServer: (answer: (request: unknown, response: unknown) => void) =>
      createServer(socket => {
        read(socket, ({ method, url, body }) => {
          const headers = { host: '127.0.0.1' }
          const request = Object.assign(readable(body), { method, url, headers, rawHeaders: [], socket })
          let status = 200
          const response = {
            // Returns the response so that `end` can be chained. It has to come before `end`,
            // which otherwise sends 200.
            writeHead: (code: number) => ((status = code), response),
            end: (text = '') => void socket.write(JSON.stringify({ status, body: text })),
          }
          answer(request, response)
        })
      }),

    request(
      { method, path, port, socketPath }: Record<string, unknown>,
      onResponse: (response: Readable) => void,
    ) {
      const call = new EventEmitter()
      const socket = connect(socketPath ?? port)
      socket.on('error', error => call.emit('error', error))
      read(socket, ({ status, body }) => {
        socket.destroy()
        onResponse(Object.assign(readable(body), { statusCode: status }))
      })
      // The writing hangs on the `connect` event, so `end` has to be called before that event
      // comes, or nothing is sent.
      const end = (body = '') =>
        void socket.once('connect', () => socket.write(JSON.stringify({ method, url: path ?? '/', body })))
      return Object.assign(call, { end })
    },
  }
}
