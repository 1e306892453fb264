import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'
import { answerPage } from '../page-files'

const host = 'app.localhost'
/** All pages of the program have this origin, at every start, so their local storage lasts. */
export const pageOrigin = `http://${host}`

/** Paths below this one are the shell's own. */
const shellPath = '/-shell/'
export const blankPage = `${pageOrigin}${shellPath}blank`
export const dialogPage = `${pageOrigin}${shellPath}dialog`

/** Undefined in a program that loads its pages with `loadFile`: its whole folder is served. */
export let servedFolder: string | undefined

export function servePages(folder: string): void {
  servedFolder = folder
}

/** Serves the program's folder to its pages and takes their message sockets. */
export class PageServer {
  private readonly sockets = new Map<string, (socket: WebSocket, pageUrl: string) => void>()
  private readonly parcels = new Map<string, Buffer>()
  private readonly http = createServer((request, response) => void this.answer(request, response))

  constructor(private readonly root: string) {}

  async listen(): Promise<number> {
    const upgrader = new WebSocketServer({ noServer: true, maxPayload: 2 ** 30 })
    this.http.on('upgrade', (request: IncomingMessage, stream, head) => {
      const url = new URL(request.url ?? '/', pageOrigin)
      const accept = this.sockets.get(url.pathname)
      // Other programs and other sites can reach this port too. They have neither the path nor our origin.
      if (!accept || request.headers.origin !== pageOrigin) return stream.destroy()
      upgrader.handleUpgrade(request, stream, head, socket => {
        accept(socket, url.searchParams.get('page') ?? '')
      })
    })
    await new Promise<void>(ready => this.http.listen(0, '127.0.0.1', ready))
    this.http.unref()
    return (this.http.address() as AddressInfo).port
  }

  /** Returns the path at which `accept` receives message sockets, and a function that unregisters it. */
  takeSockets(secret: string, accept: (socket: WebSocket, pageUrl: string) => void): [string, () => void] {
    const path = `${shellPath}messages/${secret}`
    this.sockets.set(path, accept)
    return [path, () => this.sockets.delete(path)]
  }

  /** Returns the address at which our own page fetches this, once. It takes half as long as by the socket. */
  offer(data: Buffer): string {
    const path = `${shellPath}parcel/${randomBytes(16).toString('hex')}`
    this.parcels.set(path, data)
    return path
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const refuse = (status: number) => response.writeHead(status).end()
    // Guards against DNS rebinding.
    if (request.headers.host !== host) return void refuse(403)
    const url = new URL(request.url ?? '/', pageOrigin)
    const parcel = this.parcels.get(url.pathname)
    if (parcel) {
      this.parcels.delete(url.pathname)
      return void response.writeHead(200, { 'cache-control': 'no-store' }).end(parcel)
    }
    if (url.pathname.startsWith(shellPath)) {
      return void response.writeHead(200, { 'content-type': 'text/html' }).end('<!doctype html>')
    }
    const { status, headers, body } = await answerPage(
      { root: this.root, folder: servedFolder ?? '' },
      { method: request.method ?? '', pathname: url.pathname, header: name => request.headers[name] },
    )
    response.writeHead(status, headers)
    if (body) body.on('error', () => response.destroy()).pipe(response)
    else response.end()
  }
}
