/*
 * Sends a request through the given `fetch` and reports the outcome as events: `redirect` for each
 * hop, then `response` with a readable stream that also carries status and headers, or `error`.
 * `end` starts the loop in `run`, which goes on past a redirect only if a listener has called
 * `followRedirect`. What `run` throws reaches listeners through `end`, except after `abort`, when
 * it is dropped.
 */
import type { ClientRequestConstructorOptions } from 'electron'
import { EventEmitter } from 'node:events'
import { Readable } from 'node:stream'
import type { ReadableStream } from 'node:stream/web'

const maxRedirects = 20

/** Electron's `ClientRequest` for reading only, with `redirect: 'manual'`. */
export class ShellClientRequest extends EventEmitter {
  private readonly abortion = new AbortController()
  private follows = false

  constructor(
    private readonly ask: typeof fetch,
    private readonly options: ClientRequestConstructorOptions,
  ) {
    super()
  }

  followRedirect(): void {
    this.follows = true
  }

  abort(): void {
    this.abortion.abort()
  }

  end(): void {
    this.run().catch(error => this.abortion.signal.aborted || this.emit('error', error))
  }

  private async run(): Promise<void> {
    const { signal } = this.abortion
    let url = this.options.url!
    for (let redirects = 0; redirects <= maxRedirects; redirects++) {
      const response = await this.ask(url, { redirect: 'manual', signal })
      const { status, headers, body } = response
      // A 3xx without a location, such as 304, counts as the final answer.
      const next = status >= 300 && status < 400 && headers.get('location')
      if (!next) {
        const message = body ? Readable.fromWeb(body as ReadableStream) : Readable.from([])
        message.on('error', error => {
          this.emit('error', error)
          // In Electron both are told, and whoever has the answer must listen too.
          if (!signal.aborted && message.listenerCount('error') === 1) throw error
        })
        const answer = { statusCode: status, headers: Object.fromEntries(headers) }
        return void this.emit('response', Object.assign(message, answer))
      }
      url = new URL(next, url).href
      // Cleared before the event, so that consent covers one hop. `emit` runs listeners
      // synchronously: `followRedirect` has to be called before they return.
      this.follows = false
      this.emit('redirect', status, 'GET', url, {})
      if (!this.follows) throw new Error('Redirect was cancelled')
    }
    throw new Error('net::ERR_TOO_MANY_REDIRECTS')
  }
}
