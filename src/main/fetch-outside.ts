import { net } from '@/shell'
import { once } from 'node:events'
import { Readable } from 'node:stream'

/**
 * For an address that comes from outside, such as a student's picture. The request carries no cookies, and is led on to
 * secure addresses only: those inside a school's network are none. Rejects unless the answer is a success.
 */
export async function fetchOutside(address: string, signal?: AbortSignal): Promise<Response> {
  if (!isSecure(address)) throw new Error('not a secure web address')
  const request = net.request({ url: address, credentials: 'omit', redirect: 'manual' })
  request.on('redirect', (_status, _method, next) => isSecure(next) && request.followRedirect())
  signal?.addEventListener('abort', () => request.abort())
  // It also comes if the connection breaks later, when the answer's reader hears of it too.
  request.on('error', () => {})
  const answer = once(request, 'response', { signal }) as Promise<[Readable & Electron.IncomingMessage]>
  request.end()
  const [message] = await answer
  const { statusCode, headers } = message
  if (statusCode !== 200) {
    // Nobody reads the rest, or would hear that the connection broke.
    request.abort()
    throw new Error(`HTTP status ${statusCode}`)
  }
  return new Response(Readable.toWeb(message) as ReadableStream, {
    headers: Object.entries(headers).map(([name, value]): [string, string] => [name, String(value)]),
  })
}

const isSecure = (address: string) => new URL(address).protocol === 'https:'
