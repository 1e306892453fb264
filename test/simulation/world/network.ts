/*
 * Gives a program its calls and sockets on a line, and builds `fetch` on top of them. A fetch
 * turns its body into bytes, passes the request to `call`, which adds cookies if wanted, and gets
 * the reply back piece by piece through a listener that feeds a stream. Cookies from replies are
 * kept before the caller hears of the head. What is under way is held in one set of endings, so
 * that a program's end can stop it all.
 */
import type { PlayedElectron } from '../electron'
import type { CallListener, Line } from './line'
import type { HttpReply, HttpRequest } from './school'
import type { SocketEnd } from './sockets'

/** What a program has of its computer's line. */
export interface Network {
  /** Returns what ends the call. */
  call(request: HttpRequest, listener: CallListener, withCredentials: boolean): () => void
  connect(url: string, onResult: (socket?: SocketEnd) => void): void
}

/** The browser's cookies, as Electron has them. */
type Cookies = PlayedElectron['cookies']

/** A program's own use of a line, which ends with it. The service's cookies come along if there are any. */
export function networkOf(line: Line, cookies?: () => Cookies): Network & { end(): void } {
  // A call's own `end` in this set also marks the call as still wanted. It leaves when the call
  // ends, fails or is hung up.
  const endings = new Set<() => void>()
  let hasEnded = false
  return {
    call(request, listener, withCredentials) {
      let hangUp = () => {}
      const end = () => {
        endings.delete(end)
        hangUp()
      }
      endings.add(end)
      const send = (cookie = '') => {
        // The call may have been ended while its cookies were looked up; then it must not reach
        // the line.
        if (!endings.has(end)) return
        const headers = { ...request.headers, ...(cookie && { cookie }) }
        hangUp = line.call(
          { ...request, headers },
          {
            ...listener,
            onHead(reply) {
              if (cookies) keepCookies(cookies(), request.url, reply)
              listener.onHead(reply)
            },
            onEnd(isWhole) {
              endings.delete(end)
              listener.onEnd(isWhole)
            },
            onFail() {
              endings.delete(end)
              listener.onFail()
            },
          },
        )
      }
      if (withCredentials && cookies) void cookieFor(cookies(), request.url).then(send)
      else send()
      return end
    },
    connect(url, onResult) {
      line.connect(url, {}, socket => {
        // The line may deliver a socket after the program's end. It is closed at once, and
        // `onResult` isn't called.
        if (hasEnded) return socket?.close(1006)
        if (socket) endings.add(() => socket.close(1006))
        onResult(socket)
      })
    },
    end() {
      hasEnded = true
      for (const end of [...endings]) end()
    },
  }
}

async function cookieFor(cookies: Cookies, url: string): Promise<string> {
  const found = await cookies.get({ domain: new URL(url).hostname })
  return found.map(({ name, value }) => `${name}=${value}`).join('; ')
}

function keepCookies(cookies: Cookies, url: string, { headers }: HttpReply): void {
  // The header may be missing, one string or a list; `flat` makes a list of each.
  for (const line of [headers['set-cookie'] ?? []].flat()) {
    // From `sid=abc; Path=/` come the name `sid` and the value `abc`. With `Max-Age=0` the cookie
    // is removed instead, but `Max-Age=3600` doesn't match and is kept.
    const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
    if (/max-age=0\b/i.test(line)) void cookies.remove(url, name)
    else void cookies.set({ url, name, value })
  }
}

/** `fetch` over a line. A page has forms and blobs of its own. */
export const fetchOver =
  (network: Network, page?: PageClasses & { location: Location }): typeof fetch =>
  async (input, init = {}) => {
    const base = page?.location.href
    const url = new URL(String(input instanceof Request ? input.url : input), base).href
    if (url.startsWith('data:')) return dataIn(url, page)
    const headers = Object.fromEntries(new Headers(init.headers))
    // Has to come before the request is built, as a form writes its `content-type` into these same
    // headers.
    const body = await bodyOf(init.body, headers, page)
    const request = { method: init.method ?? 'GET', url, headers, body }
    return new Promise((resolve, reject) => {
      let content: ReadableStreamDefaultController<Uint8Array> | undefined
      // Before the head, the rejection tells the caller. After it the promise is settled, so the
      // error goes into the stream and whoever reads the body gets it. Once the stream is closed,
      // neither has an effect.
      const fail = (error: unknown) => {
        reject(error)
        content?.error(error)
      }
      const listener: CallListener = {
        onHead({ status, headers: { 'set-cookie': _, ...shown } }) {
          const stream = new ReadableStream<Uint8Array>({
            start: controller => void (content = controller),
            cancel: () => hangUp(),
          })
          // `Response` throws if one of these statuses comes with a body, even an empty stream.
          // The stream exists all the same, so that `onEnd` has something to close.
          const hasContent = ![204, 304].includes(status)
          resolve(
            new Response(hasContent ? stream : null, { status, headers: shown as Record<string, string> }),
          )
        },
        onData: piece => content!.enqueue(new Uint8Array(piece)),
        onEnd: () => content!.close(),
        onFail: () => fail(new TypeError('Failed to fetch')),
      }
      // A page's cookies go to its own origin unasked, elsewhere only with `include`. Without a
      // page there is no own origin.
      const isOwn = base !== undefined && new URL(base).origin === new URL(url).origin
      const hangUp = network.call(request, listener, isOwn || init.credentials === 'include')
      init.signal?.addEventListener('abort', () => {
        hangUp()
        fail(init.signal!.reason)
      })
    })
  }

function dataIn(address: string, page?: PageClasses): Response {
  const response = new Response(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64'))
  // The blob is made with the page's class, since `bodyOf` recognises a page's blobs by that class
  // when they are sent on.
  const blob = async () => new (page ?? globalThis).Blob([await response.arrayBuffer()])
  return Object.assign(response, { blob })
}

type PageClasses = Pick<typeof globalThis, 'FormData' | 'Blob'> & { FileReader?: typeof FileReader }

/** Also names the type of a form in the headers. */
export async function bodyOf(
  body: unknown,
  headers: Record<string, string>,
  window: PageClasses = globalThis,
): Promise<Buffer | undefined> {
  if (body === undefined || body === null) return undefined
  if (typeof body === 'string') return Buffer.from(body)
  // A view may show just a part of its buffer: one of 4 bytes from offset 2 of a 10-byte buffer
  // must give those 4, not all 10.
  if (ArrayBuffer.isView(body)) return Buffer.from(body.buffer, body.byteOffset, body.byteLength)
  if (body instanceof ArrayBuffer) return Buffer.from(body)
  if (body instanceof window.FormData) {
    // Node's `Response` can't encode a form of the page's class, so the entries are copied into
    // one of Node's.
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
    // The boundary between the parts is chosen during encoding, so the type has to come from the
    // same `Response` as the bytes.
    headers['content-type'] = encoded.headers.get('content-type')!
    return Buffer.from(await encoded.arrayBuffer())
  }
  if (body instanceof window.Blob) return contentOf(window, body)
  // `URLSearchParams`, for example, become text such as `a=1&b=2`.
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
