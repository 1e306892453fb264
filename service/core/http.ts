import type { IncomingMessage, ServerResponse } from 'node:http'
import { ServiceError } from './errors'

/** Pages of the client, which call from another origin and send their cookies along. */
const ourOrigins =
  /^(http:\/\/app\.localhost|lumora-app:\/\/client|https?:\/\/(127\.0\.0\.1|localhost)(:\d+)?)$/

export function allowOurPages(request: IncomingMessage, response: ServerResponse): void {
  const { origin } = request.headers
  if (!origin || !ourOrigins.test(origin)) return
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Credentials', 'true')
  response.setHeader(
    'Access-Control-Expose-Headers',
    'set-auth, X-Reqid, Content-Length, Content-Range, ETag',
  )
  response.setHeader('Vary', 'Origin')
}

export function answerPreflight(request: IncomingMessage, response: ServerResponse): void {
  response.writeHead(204, {
    'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE, HEAD',
    'Access-Control-Allow-Headers': request.headers['access-control-request-headers'] ?? '*',
    'Access-Control-Max-Age': '600',
  })
  response.end()
}

const maxBody = 16 * 1024 * 1024

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length
    if (size > maxBody) throw new ServiceError(413, 'request too large', { status: 413 })
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

/** Parses a JSON or form body. Returns undefined for an empty one. */
export function parseBody(body: Buffer, type = ''): unknown {
  if (body.length === 0) return undefined
  if (type.includes('urlencoded')) return Object.fromEntries(new URLSearchParams(body.toString()))
  try {
    return JSON.parse(body.toString())
  } catch {
    throw new ServiceError(400, 'not a JSON body', { status: 400 })
  }
}
