/*
 * Serves the client's pages in Electron under their own scheme. `servePages` registers it during
 * startup and installs the handler once the app is ready; from then on `respond` checks each
 * request's host and turns the result of `answerPage` into a web response.
 */
import type Electron from 'electron'
import { Readable } from 'node:stream'
import { answerPage, type ServedFolder } from '../page-files'

const scheme = 'lumora-app'
const host = 'client'
export const pageOrigin = `${scheme}://${host}`

/** Pages don't come from file://, where one injected script could read every local file. */
export function servePages({ app, protocol }: typeof Electron, folder: string): void {
  const privileges = { standard: true, secure: true, supportFetchAPI: true, stream: true, codeCache: true }
  // Electron accepts this only before the app is ready, so `servePages` can't be called later.
  protocol.registerSchemesAsPrivileged([{ scheme, privileges }])
  // Before the listener that opens the first window.
  app.prependOnceListener('ready', () => {
    protocol.handle(scheme, request => respond({ root: app.getAppPath(), folder }, request))
  })
}

export async function respond(served: ServedFolder, request: Request): Promise<Response> {
  const url = new URL(request.url)
  // Compares the whole host, so `client.other` gets a 403 although it begins with the right name.
  if (url.host !== host) return new Response(null, { status: 403 })
  const { body, ...head } = await answerPage(served, {
    method: request.method,
    pathname: url.pathname,
    header: name => request.headers.get(name),
  })
  return new Response(body ? (Readable.toWeb(body) as ReadableStream) : null, head)
}
