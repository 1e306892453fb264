import { deployment } from '@/shared/deployment'
import { app, session } from '@/shell'

type Headers = Record<string, string[]>

const serviceHosts = [
  ...new Set([...Object.values(deployment.editionHosts), new URL(deployment.webSite).host]),
]
const anyPathOf = (hosts: string[]) => hosts.map(host => `*://${host}/*`)

/**
 * Our pages are not of the service's site, and neither are the pages of the service that they embed: without
 * this the browser would keep the service's cookies from them.
 */
export function allowCrossSite(headers: Headers): Headers {
  const allow = (cookie: string) =>
    cookie.includes('SameSite=None') ? cookie : `${cookie};SameSite=None;Secure`
  return Object.fromEntries(
    Object.entries(headers).map(([name, values]) => [
      name,
      name.toLowerCase() === 'set-cookie' ? values.map(allow) : values,
    ]),
  )
}

/** Rules for what pages exchange with the service. Call it once, before the first page opens. */
export function prepareServiceRequests(): void {
  const { webRequest } = session.defaultSession
  webRequest.onHeadersReceived(
    { urls: anyPathOf([...serviceHosts, deployment.wpsDocumentHost]) },
    ({ responseHeaders = {} }, callback) => callback({ responseHeaders: allowCrossSite(responseHeaders) }),
  )
  // The service gives its pictures only to its own site.
  webRequest.onBeforeSendHeaders(
    { urls: anyPathOf(serviceHosts), types: ['image'] },
    ({ requestHeaders }, callback) =>
      callback({ requestHeaders: { ...requestHeaders, Referer: deployment.webSite } }),
  )
  app.on('certificate-error', (event, _contents, address, error, _certificate, callback) => {
    event.preventDefault()
    console.error('Certificate refused:', new URL(address).host, error)
    callback(false)
  })
}
