import type { CallListener } from './line'
import type { HttpReply, HttpRequest } from './school'
import type { SocketEnd } from './sockets'

/** What a program has of its computer's line. */
export interface Network {
  /** Returns what ends the call. */
  call(request: HttpRequest, listener: CallListener, withCredentials: boolean): () => void
  connect(url: string, onResult: (socket?: SocketEnd) => void): void
}

/** `fetch` over a line. */
export const fetchOver =
  (network: Network, base?: string): typeof fetch =>
  async (input, init = {}) => {
    const url = new URL(String(input instanceof Request ? input.url : input), base).href
    const headers = Object.fromEntries(new Headers(init.headers))
    const request = { method: init.method ?? 'GET', url, headers, body: await bodyOf(init.body, headers) }
    return new Promise((resolve, reject) => {
      let head: HttpReply
      const pieces: Buffer[] = []
      const listener: CallListener = {
        onHead: reply => (head = reply),
        onData: piece => pieces.push(piece),
        onEnd: () => {
          const { 'set-cookie': _, ...shown } = head.headers
          const content = [204, 304].includes(head.status) ? null : new Uint8Array(Buffer.concat(pieces))
          resolve(new Response(content, { status: head.status, headers: shown as Record<string, string> }))
        },
        onFail: () => reject(new TypeError('Failed to fetch')),
      }
      const hangUp = network.call(request, listener, init.credentials === 'include')
      init.signal?.addEventListener('abort', () => {
        hangUp()
        reject(init.signal!.reason)
      })
    })
  }

/** Also names the type of a form in the headers. */
export async function bodyOf(
  body: unknown,
  headers: Record<string, string>,
  window: Pick<typeof globalThis, 'FormData' | 'Blob'> & { FileReader?: typeof FileReader } = globalThis,
): Promise<Buffer | undefined> {
  if (body === undefined || body === null) return undefined
  if (typeof body === 'string') return Buffer.from(body)
  if (ArrayBuffer.isView(body)) return Buffer.from(body.buffer, body.byteOffset, body.byteLength)
  if (body instanceof ArrayBuffer) return Buffer.from(body)
  if (body instanceof window.FormData) {
    const form = new FormData()
    for (const [name, value] of body.entries())
      if (typeof value === 'string') form.append(name, value)
      else
        form.append(
          name,
          new Blob([new Uint8Array(await contentOf(window, value))], { type: value.type }),
          value.name,
        )
    const encoded = new Response(form)
    headers['content-type'] = encoded.headers.get('content-type')!
    return Buffer.from(await encoded.arrayBuffer())
  }
  if (body instanceof window.Blob) return contentOf(window, body)
  return Buffer.from(String(body))
}

/** jsdom's blobs give their content to a reader only. */
function contentOf(
  { FileReader }: { FileReader?: typeof globalThis.FileReader },
  blob: Blob,
): Promise<Buffer> {
  if (!FileReader) return blob.arrayBuffer().then(content => Buffer.from(content))
  return new Promise(resolve => {
    const reader = new FileReader()
    reader.onload = () => resolve(Buffer.from(reader.result as ArrayBuffer))
    reader.readAsArrayBuffer(blob)
  })
}
