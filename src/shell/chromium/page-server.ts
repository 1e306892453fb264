import { createReadStream, statSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, normalize, sep } from 'node:path'
import { WebSocketServer, type WebSocket } from 'ws'

const host = 'app.localhost'
/** All pages of the program have this origin, at every start, so their local storage lasts. */
export const pageOrigin = `http://${host}`

/** Paths below this one are the shell's own. */
const shellPath = '/-shell/'
export const blankPage = `${pageOrigin}${shellPath}blank`
export const dialogPage = `${pageOrigin}${shellPath}dialog`

const types: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

/** Serves the program's folder to its pages and takes their message sockets. */
export class PageServer {
  private readonly sockets = new Map<string, (socket: WebSocket, pageUrl: string) => void>()
  private readonly http = createServer((request, response) => this.answer(request, response))

  constructor(private readonly folder: string) {}

  async listen(): Promise<number> {
    const upgrader = new WebSocketServer({ noServer: true, maxPayload: 2 ** 30 })
    this.http.on('upgrade', (request: IncomingMessage, stream, head) => {
      const url = new URL(request.url ?? '/', pageOrigin)
      const accept = this.sockets.get(url.pathname)
      // Other programs and other sites can reach this port too. They know neither the path nor our origin.
      if (!accept || request.headers.origin !== pageOrigin) return stream.destroy()
      upgrader.handleUpgrade(request, stream, head, socket => {
        accept(socket, url.searchParams.get('page') ?? '')
      })
    })
    await new Promise<void>(ready => this.http.listen(0, '127.0.0.1', ready))
    this.http.unref()
    return (this.http.address() as AddressInfo).port
  }

  /** Gives the path at which `accept` takes message sockets, and a way to stop. */
  takeSockets(secret: string, accept: (socket: WebSocket, pageUrl: string) => void): [string, () => void] {
    const path = `${shellPath}messages/${secret}`
    this.sockets.set(path, accept)
    return [path, () => this.sockets.delete(path)]
  }

  private answer(request: IncomingMessage, response: ServerResponse): void {
    const refuse = (status: number) => response.writeHead(status).end()
    // A site could point its own name at this port; then it is not our pages that ask.
    if (request.headers.host !== host) return void refuse(403)
    if (request.method !== 'GET' && request.method !== 'HEAD') return void refuse(405)
    const url = new URL(request.url ?? '/', pageOrigin)
    if (url.pathname.startsWith(shellPath)) {
      return void response.writeHead(200, { 'content-type': 'text/html' }).end('<!doctype html>')
    }
    const file = fileForPath(this.folder, url.pathname)
    const found = file === undefined ? undefined : statSync(file, { throwIfNoEntry: false })
    if (!file || !found?.isFile()) return void refuse(404)

    // Pages ask each time whether a file has changed, so the browser may keep its compiled form of it.
    const etag = `"${found.size.toString(36)}-${found.mtimeMs.toString(36)}"`
    if (request.headers['if-none-match'] === etag) return void refuse(304)
    const [start, end] = wantedRange(request.headers.range, found.size)
    const partial = end - start + 1 < found.size
    response.writeHead(partial ? 206 : 200, {
      'content-type': types[extname(file).toLowerCase()] ?? 'application/octet-stream',
      'content-length': end - start + 1,
      'accept-ranges': 'bytes',
      'cache-control': 'no-cache',
      etag,
      ...(partial && { 'content-range': `bytes ${start}-${end}/${found.size}` }),
    })
    if (request.method === 'HEAD' || found.size === 0) return void response.end()
    createReadStream(file, { start, end })
      .on('error', () => response.destroy())
      .pipe(response)
  }
}

/** Where a page's path lies on disk; nothing outside the program's folder and nothing hidden in it. */
export function fileForPath(folder: string, pathname: string): string | undefined {
  let path: string
  try {
    path = normalize(decodeURIComponent(pathname))
  } catch {
    return undefined
  }
  const hidden = path.split(sep).some(part => part.startsWith('.'))
  return hidden || path.includes('\0') ? undefined : join(folder, path)
}

/** Films are asked for in pieces when someone jumps in them. */
function wantedRange(header: string | undefined, size: number): [start: number, end: number] {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (from) return [Math.min(Number(from), size - 1), to ? Math.min(Number(to), size - 1) : size - 1]
  if (to) return [Math.max(size - Number(to), 0), size - 1]
  return [0, size - 1]
}
