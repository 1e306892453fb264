import { deployment } from '@/shared/deployment'
import { app, session } from '@/shell'
import { ServiceCors } from './service-cors'

type Headers = Record<string, string[]>

export const serviceHosts = [
  ...new Set([...Object.values(deployment.editionHosts), new URL(deployment.webSite).host]),
]
const anyPathOf = (hosts: string[]) => hosts.map(host => `*://${host}/*`)

const crossSiteForms: Record<string, (value: string) => string> = {
  'set-cookie': cookie => (cookie.includes('SameSite=None') ? cookie : `${cookie};SameSite=None;Secure`),
  'content-security-policy': policy => policy.replace(/\s*frame-ancestors[^;,]*;?/gi, ''),
}

/**
 * Requests from our pages, and from the service's pages that they embed, are cross-site. Without this the
 * browser would not send the service's cookies with them, nor show a page that only its own site may embed.
 */
export function allowCrossSite(headers: Headers): Headers {
  const kept = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'x-frame-options')
  return Object.fromEntries(
    kept.map(([name, values]) => [name, values.map(crossSiteForms[name.toLowerCase()] ?? String)]),
  )
}

/** Rules for what pages exchange with the service. Call it once, before the first page opens. */
export function prepareServiceRequests(): void {
  const { webRequest } = session.defaultSession
  const cors = new ServiceCors()
  const sockets = serviceHosts.map(host => `wss://${host}/*`)
  const player = `${deployment.videoSites.youtube}/embed/`
  const urls = [...anyPathOf(serviceHosts), ...sockets, `${player}*`]
  // Electron keeps only one listener for each event.
  webRequest.onBeforeSendHeaders({ urls }, (request, callback) => {
    // It plays only for a site that names itself.
    if (request.url.startsWith(player))
      return callback({ requestHeaders: { ...request.requestHeaders, Referer: deployment.webSite } })
    const requestHeaders = cors.onRequest(request.id, request.requestHeaders)
    // The service gives its images only to its own site.
    if (request.resourceType === 'image') requestHeaders['Referer'] = deployment.webSite
    callback({ requestHeaders })
  })
  webRequest.onHeadersReceived(
    { urls: anyPathOf([...serviceHosts, deployment.wpsDocumentHost, deployment.tencentMeeting.host]) },
    ({ id, responseHeaders = {} }, callback) =>
      callback(cors.onResponse(id, allowCrossSite(responseHeaders))),
  )
  app.on('certificate-error', (event, _contents, address, error, _certificate, callback) => {
    event.preventDefault()
    console.error('Certificate refused:', new URL(address).host, error)
    callback(false)
  })
}
