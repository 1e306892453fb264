import { deployment } from '@/shared/deployment'
import { serviceHosts } from '@/shared/service-constants'
import { app, pageOrigin, session } from '@/shell'
import { unescape } from 'node:querystring'
import { isOwnOrigin } from './pages'
import { ServiceCors } from './service-cors'

type Headers = Record<string, string[]>

/** The hosts on which our pages embed pages that need the user's cookies. */
const sessionHosts = [...serviceHosts, deployment.wpsDocumentHost, deployment.tencentMeeting.host].filter(
  Boolean,
)

/** What Electron tells of a request. Without an `initiatorOrigin` it comes from the browser or the main process. */
export interface RequestSource {
  url: string
  method: string
  resourceType: string
  initiatorOrigin?: string
  frame?: SourceFrame | null
}
export interface SourceFrame {
  origin: string
  parent: SourceFrame | null
}

const isSessionOrigin = (origin: string) => sessionHosts.some(host => origin === `https://${host}`)
const isTrusted = (origin: string) => isOwnOrigin(origin) || isSessionOrigin(origin)
const isService = ({ url }: RequestSource) => serviceHosts.includes(new URL(url).host)
const isPassive = ({ resourceType }: RequestSource) =>
  ['image', 'media', 'font', 'stylesheet'].includes(resourceType)

/** The tokens of the links that our own pages have made. */
const ownTokens = new Set<string>()
export const allowSignOn = (token: string): void => void ownTokens.add(token)

/**
 * Whether somebody else would sign the user in. The service's links for that work for whoever opens them, and students
 * and colleagues choose addresses that our pages show: a picture's, or an invitation's that leads there.
 */
function isForeignSignOn(request: RequestSource): boolean {
  const { pathname, searchParams } = new URL(request.url)
  if (!isService(request) || !unescape(pathname).startsWith('/link/')) return false
  const { initiatorOrigin = pageOrigin } = request
  if (isPassive(request) || !isTrusted(initiatorOrigin)) return true
  return isOwnOrigin(initiatorOrigin) && searchParams.getAll('crypt').some(token => !ownTokens.has(token))
}

/**
 * Whether the request may send cookies and set them. An outside page must not act as the user, nor show a page of
 * the service in a frame of its own. As with "SameSite=Lax", it may lead there: that is how sign-in pages return.
 */
export function mayUseCookies(request: RequestSource): boolean {
  for (let outer = request.frame?.parent; outer; outer = outer.parent)
    if (!isTrusted(outer.origin)) return false
  const { initiatorOrigin = pageOrigin, resourceType, method } = request
  if (isPassive(request)) return isSessionOrigin(initiatorOrigin)
  return isTrusted(initiatorOrigin) || (resourceType === 'subFrame' && method === 'GET')
}

/** Header names differ in case. */
const without = <Value>(name: string, headers: Record<string, Value>): Record<string, Value> =>
  Object.fromEntries(Object.entries(headers).filter(([key]) => key.toLowerCase() !== name))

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
  const urls = sessionHosts.map(host => `*://${host}/*`)
  const sockets = serviceHosts.map(host => `wss://${host}/*`)
  const { youtube } = deployment.videoSites
  const player = `${youtube}/embed/`
  if (youtube) sockets.push(`${player}*`)
  // Electron keeps only one listener for each event.
  webRequest.onBeforeSendHeaders({ urls: [...urls, ...sockets] }, (request, callback) => {
    // It plays only for a site that names itself.
    if (request.url.startsWith(player))
      return callback({ requestHeaders: { ...request.requestHeaders, Referer: deployment.webSite } })
    if (isForeignSignOn(request)) {
      console.error('Refused to sign in by a link in:', request.resourceType, request.initiatorOrigin)
      return callback({ cancel: true })
    }
    const requestHeaders = cors.onRequest(request.id, request.requestHeaders)
    // The service gives its images only to its own site, and may refuse a call that comes from none.
    const isCall = request.resourceType === 'xhr' && isOwnOrigin(request.initiatorOrigin ?? '')
    if (isService(request) && isCall) requestHeaders['Referer'] = `${new URL(request.url).origin}/`
    if (isService(request) && request.resourceType === 'image') requestHeaders['Referer'] = deployment.webSite
    callback({ requestHeaders: mayUseCookies(request) ? requestHeaders : without('cookie', requestHeaders) })
  })
  webRequest.onHeadersReceived({ urls }, (response, callback) => {
    const { id, responseHeaders = {} } = response
    const received = mayUseCookies(response)
      ? allowCrossSite(responseHeaders)
      : without('set-cookie', responseHeaders)
    callback(cors.onResponse(id, received))
  })
  app.on('certificate-error', (event, _contents, address, error, _certificate, callback) => {
    event.preventDefault()
    console.error('Certificate refused:', new URL(address).host, error)
    callback(false)
  })
}
