import { pageOrigin } from '@/shell'

type RequestHeaders = Record<string, string>
type ResponseHeaders = Record<string, string[]>

/** A request that fails gets no response, so its entry has to expire. */
const maxRequestTime = 10 * 60_000

/**
 * The service knows nothing of the origin of the client's pages. Their requests reach it without an Origin
 * header, and the CORS headers that the browser expects are added here, for our own pages only.
 */
export class ServiceCors {
  /** Open requests of our own pages, by id. */
  private readonly requests = new Map<number, { headers: Headers; expiry: NodeJS.Timeout }>()

  /** Returns the headers to send. */
  onRequest(id: number, requestHeaders: RequestHeaders): RequestHeaders {
    const entries = Object.entries(requestHeaders)
    const headers = new Headers(entries.filter(([name]) => /^(origin|access-control-.*)$/i.test(name)))
    if (headers.get('origin') !== pageOrigin) return requestHeaders
    this.forget(id)
    this.requests.set(id, { headers, expiry: setTimeout(() => this.forget(id), maxRequestTime).unref() })
    return Object.fromEntries(entries.filter(([name]) => name.toLowerCase() !== 'origin'))
  }

  /** Returns the response as the page is to see it. */
  onResponse(
    id: number,
    received: ResponseHeaders,
  ): { responseHeaders: ResponseHeaders; statusLine?: string } {
    const request = this.requests.get(id)?.headers
    if (!request) return { responseHeaders: received }
    this.forget(id)
    const kept = Object.entries(received).filter(([name]) => !/^access-control-/i.test(name))
    const allowed = {
      ...Object.fromEntries(kept),
      'Access-Control-Allow-Origin': [pageOrigin],
      'Access-Control-Allow-Credentials': ['true'],
    }
    const preflightMethod = request.get('access-control-request-method')
    if (!preflightMethod) {
      const names = kept.map(([name]) => name).join(', ')
      return { responseHeaders: { ...allowed, 'Access-Control-Expose-Headers': [names] } }
    }
    return {
      // The service may refuse OPTIONS altogether.
      statusLine: 'HTTP/1.1 200 OK',
      responseHeaders: {
        ...allowed,
        'Access-Control-Allow-Methods': [preflightMethod],
        'Access-Control-Allow-Headers': [request.get('access-control-request-headers') ?? 'content-type'],
        'Access-Control-Max-Age': ['7200'],
      },
    }
  }

  private forget(id: number): void {
    clearTimeout(this.requests.get(id)?.expiry)
    this.requests.delete(id)
  }
}
