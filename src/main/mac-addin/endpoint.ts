import { createServer, type IncomingMessage, type Server } from 'node:http'
import { isFromOwnUser } from '../platform/connection-owner'

/** A whole deck can come as one message. All that arrive at a time count together. */
const maxLength = 256 * 1024 * 1024

const numberFields = new Set(['presremain', 'si', 'slideindex', 'step', 'to', 'total'])

/** The add-in may write a number as text. */
const readField = (name: string, value: unknown): unknown =>
  numberFields.has(name) && typeof value === 'string' && value.trim() ? Number(value) : value

export interface Receiver {
  /** A request that counts as a message, even if it holds none. */
  onRequest(): void
  onMessage(message: { op: string }): void
}

/**
 * The local endpoint to which the add-in on macOS posts its messages: JSON in the body, or after the first "?" of the
 * address. The answer is always "ok", and says nothing about the message.
 */
export function createEndpoint({ onRequest, onMessage }: Receiver): Server {
  async function readMessage(request: IncomingMessage): Promise<{ op: string } | undefined> {
    const { method, url = '', socket } = request
    const text = method === 'POST' ? await readText(request) : url.replace(/^[^?]*\??/, '')
    if (method !== 'POST' && method !== 'GET') return undefined
    const message = JSON.parse(text, readField) as { op?: unknown } | null
    if (typeof message?.op !== 'string' || !message.op) return undefined
    // Every user of the computer can reach the port. Signing out asks the teacher anyway.
    if (message.op === 'endlesson') Object.assign(message, { isUncertain: !(await isFromOwnUser(socket)) })
    return message as { op: string }
  }

  return createServer((request, response) => {
    const reply = () => response.writeHead(200).end('ok')
    // Other programs, such as proxies that look for open ports, keep their connection. The add-in never does.
    if (request.rawHeaders.includes('keep-alive')) return reply()
    if (isFromWebPage(request)) {
      console.error('mac addin: refused a request from a web page')
      return reply()
    }
    onRequest()
    readMessage(request)
      // The reply ends the connection, and with it a body that is still on its way.
      .finally(reply)
      .then(message => message && onMessage(message))
      .catch((error: Error) => console.error('mac addin request:', error.message))
  })
}

/** Any web site can post to this computer, but a browser adds headers that a page cannot leave out. */
function isFromWebPage({ headers }: IncomingMessage): boolean {
  const { host = '', origin, referer } = headers
  const isLocalName = /^(127\.0\.0\.1|localhost)(:\d+)?$/i.test(host)
  return !isLocalName || Boolean(origin ?? referer ?? headers['sec-fetch-site'])
}

let arriving = 0

async function readText(request: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = []
  let length = 0
  try {
    for await (const piece of request as AsyncIterable<Buffer>) {
      length += piece.length
      arriving += piece.length
      if (arriving > maxLength) {
        request.destroy()
        throw new Error('the message is too long')
      }
      pieces.push(piece)
    }
  } finally {
    arriving -= length
  }
  return Buffer.concat(pieces).toString('utf8')
}
