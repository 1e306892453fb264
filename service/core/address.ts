import type { IncomingMessage } from 'node:http'
import { deployment } from '@/shared/deployment'

const hostOf = (address: string) => address && new URL(address).hostname

export const ossBucket = 'lesson-files'

/** The host names that the service answers to, beside its editions' web hosts. */
export const hosts = {
  upload: hostOf(deployment.objectStorage.upload),
  files: hostOf(deployment.objectStorage.public),
  oss: `${ossBucket}.${hostOf(deployment.objectStorage.oss.endpoint)}`,
  captcha: hostOf(deployment.captcha.page),
  updates: hostOf(deployment.updates.feed),
  /** The client reports there only when its deployment says so. */
  crashReports: 'crash.lumora.example',
  sfu: deployment.sfu.host,
  shortLinks: hostOf(deployment.shortLinkHost),
  transcription: 'transcription.lumora.example',
  speechSynthesis: deployment.speechSynthesisHost,
}

export const storageHosts = [hosts.upload, hosts.files, ...deployment.objectStorage.slideUploadHosts]

export const bilibiliApiHost = hostOf(deployment.bilibiliApi)
export const videoPlayerHosts = Object.values(deployment.videoSites).map(hostOf)

/** The hosts in a part of the deployment, where they stand by themselves or in an address. */
function hostsIn(part: unknown): string[] {
  if (typeof part === 'object')
    return Object.entries(part ?? {})
      .flat()
      .flatMap(hostsIn)
  return /^(?:https?:\/\/)?([\w-]+(?:\.[\w-]+)+)(?::\d+)?(?:\/|$)/.exec(String(part))?.slice(1) ?? []
}

/** Without sites of others that nothing here plays. */
const { appId, maker, tencentMeeting, videoPages, ...played } = deployment
const playedHosts = [...new Set([...Object.values(hosts), ...hostsIn(played)])].filter(
  host => host && !host.endsWith('.lumora.example'),
)

/** The `--host-resolver-rules` that lead a browser to the service on this port. */
export const resolverRules = (port: number): string =>
  ['*.lumora.example', ...playedHosts].map(host => `MAP ${host} 127.0.0.1:${port}`).join(', ')

export const mainHost = deployment.editionHosts[0]

/** Decodes a path segment. Returns an empty string if it is malformed. */
export function decodePart(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    return ''
  }
}

export interface Address {
  host: string
  path: string
  query: URLSearchParams
  /** How the caller reaches this host, without a slash at the end. */
  base: string
}

const isLoopback = (host: string) => /^(127\.0\.0\.1|localhost)$/.test(host)

/**
 * Which host a request means. Where names can't be resolved (an ordinary browser, a test) the loopback
 * address stands for the main edition, and `/_host/NAME/…` for any other host.
 */
export function addressOf(request: IncomingMessage): Address {
  const scheme = 'encrypted' in request.socket ? 'https' : 'http'
  const authority = request.headers.host ?? ''
  const url = new URL(request.url ?? '/', `${scheme}://${authority || 'localhost'}`)
  const named = /^\/_host\/([\w.-]+)(\/.*)$/.exec(url.pathname)
  const plain = { path: url.pathname, query: url.searchParams, base: url.origin }
  if (!isLoopback(url.hostname)) return { ...plain, host: url.hostname }
  if (!named) return { ...plain, host: mainHost }
  return { ...plain, host: named[1]!, path: named[2]!, base: `${url.origin}/_host/${named[1]}` }
}
