/*
 * Keeps one rule for request headers and one for response headers, set through Electron's
 * `webRequest` methods. Setting or removing a rule emits 'change' on `rulesChanged`, and
 * `heldBack` turns the current rule into coarse DevTools patterns. For each request,
 * `changeRequestHeaders` and `changeResponseHeaders` then test the rule exactly, wait for its
 * listener and return the headers to use, or undefined on cancel.
 */
import type {
  HeadersReceivedResponse,
  OnBeforeSendHeadersListenerDetails,
  OnHeadersReceivedListenerDetails,
  BeforeSendResponse,
  WebRequest,
  WebRequestFilter,
} from 'electron'
import type { Protocol } from 'devtools-protocol'
import { EventEmitter } from 'node:events'

type Headers = Record<string, string[]>
type Entry = { name: string; value: string }

type ResourceType = Protocol.Network.ResourceType
type TypeName = NonNullable<WebRequestFilter['types']>[number]

/** Electron's resource types; any that is not listed is 'other'. */
const typeNames: Partial<Record<ResourceType, TypeName>> = {
  Document: 'subFrame',
  Stylesheet: 'stylesheet',
  Image: 'image',
  Media: 'media',
  Font: 'font',
  Script: 'script',
  XHR: 'xhr',
  Fetch: 'xhr',
  WebSocket: 'webSocket',
  Ping: 'ping',
}

interface Rule<Details, Response> extends WebRequestFilter {
  listener(details: Details, callback: (response: Response) => void): void
}
type SendRule = Rule<OnBeforeSendHeadersListenerDetails, BeforeSendResponse>
type ReceiveRule = Rule<OnHeadersReceivedListenerDetails, HeadersReceivedResponse>

/**
 * Emitted after the rule is stored, so a listener that calls `heldBack` gets the new patterns. The
 * limit of 0 turns off Node's warning about many listeners.
 */
export const rulesChanged = new EventEmitter().setMaxListeners(0)

class ShellWebRequest implements Partial<WebRequest> {
  beforeSend?: SendRule
  received?: ReceiveRule

  onBeforeSendHeaders(...args: unknown[]): void {
    // Replaces the earlier rule, as there is one for each stage; null leaves undefined here, which
    // removes it.
    this.beforeSend = readRule(args) as SendRule | undefined
    rulesChanged.emit('change')
  }

  onHeadersReceived(...args: unknown[]): void {
    this.received = readRule(args) as ReceiveRule | undefined
    rulesChanged.emit('change')
  }
}

/** A request is intercepted only if a rule matches its URL. */
export const webRequest = new ShellWebRequest()

/** Electron takes a listener, a filter with a listener, or null to remove the rule. */
function readRule(args: unknown[]): Rule<never, never> | undefined {
  const listener = args.find(arg => typeof arg === 'function') as Rule<never, never>['listener'] | undefined
  const filter = args.find(arg => typeof arg === 'object' && arg !== null) as WebRequestFilter | undefined
  // `urls` comes after the spread so that it overrides an empty list, which here means every URL.
  return listener && { ...filter, listener, urls: filter?.urls.length ? filter.urls : ['<all_urls>'] }
}

/** URL patterns for DevTools to intercept. They are too wide; `matches` filters again. */
export function heldBack(
  stage: 'beforeSend' | 'received',
): { urlPattern: string; resourceType?: ResourceType }[] {
  const rule = webRequest[stage]
  const kinds = Object.keys(typeNames) as ResourceType[]
  // DevTools has one type for main frames and subframes, so documents are held back whatever the
  // types are; `concerns` tells them apart later.
  const ofType = (kind: ResourceType) => kind === 'Document' || rule?.types?.includes(typeNames[kind]!)
  const wanted = rule?.types ? kinds.filter(ofType) : [undefined]
  const patterns = rule?.urls.map(devToolsPattern) ?? []
  // Each URL is paired with each type: two URLs with types ['xhr'] give six patterns, for
  // Document, XHR and Fetch. Without a rule the list is empty.
  return patterns.flatMap(urlPattern => wanted.map(resourceType => ({ urlPattern, resourceType })))
}

/** *.example.com means example.com as well, and every port. */
function devToolsPattern(url: string): string {
  const [, scheme, host = '', path = '/*'] = /^([^:]+):\/\/([^/]*)(\/.*)?$/.exec(url) ?? []
  return scheme ? `${scheme}://${host.replace(/^\*\./, '*')}*${path}` : '*'
}

const typeOf = ({ kind, frame }: RequestInfo) =>
  kind === 'Document' && !frame.parent ? 'mainFrame' : (typeNames[kind] ?? 'other')

function concerns(rule: WebRequestFilter, request: RequestInfo): boolean {
  const named = (patterns: string[] = []) => patterns.some(pattern => matches(pattern, request.url))
  const ofType = !rule.types || rule.types.includes(typeOf(request) as TypeName)
  // An exclusion wins over a match in `urls`.
  return ofType && named(rule.urls) && !named(rule.excludeUrls)
}

export function matches(pattern: string, url: string): boolean {
  if (pattern === '<all_urls>') return true
  const [, scheme, host, path] = /^([^:]+):\/\/([^/]*)(\/.*)?$/.exec(pattern) ?? []
  if (!scheme || host === undefined) return false
  // The star is left out of the escaping and replaced afterwards; the other way round, the dot of
  // '.*' would be escaped too.
  const escaped = (text: string) => text.replace(/[.+?^${}()|[\]\\]/g, '\\$&').replaceAll('*', '.*')
  // '*.a.example' becomes '(.*\.)?a\.example': the optional group admits the bare domain.
  const hostExpression = host.startsWith('*.') ? `(.*\\.)?${escaped(host.slice(2))}` : escaped(host)
  const schemes = scheme === '*' ? '(https?|wss?)' : escaped(scheme)
  // A pattern that names a port matches that port alone.
  const port = host.includes(':') ? '' : '(:\\d+)?'
  return new RegExp(`^${schemes}://${hostExpression}${port}${escaped(path ?? '/*')}$`, 's').test(url)
}

export interface RequestInfo {
  id: string
  url: string
  method: string
  kind: ResourceType
  webContentsId: number
  frame: RequestFrame
  initiatorOrigin?: string
}

/** The part of Electron's `WebFrameMain` that rules read. */
export interface RequestFrame {
  readonly origin: string
  readonly parent: RequestFrame | null
}

/** The rule's changes, or undefined if it does not match. */
async function ask<Details, Response>(
  rule: Rule<Details, Response> | undefined,
  request: RequestInfo,
  details: Details,
): Promise<Partial<Response>> {
  // The empty answer lets the callers' defaults apply, so the request goes on unchanged.
  if (!rule || !concerns(rule, request)) return {}
  // Settles when the listener calls back, so the request waits until then; a listener that throws
  // at once rejects it.
  return new Promise<Response>(done => rule.listener(details, done))
}

/** The headers to send, or undefined if the request is cancelled. */
export async function changeRequestHeaders(
  request: RequestInfo,
  headers: Record<string, string>,
): Promise<Record<string, string> | undefined> {
  // The listener gets a copy, since `headers` is the fallback when it returns none.
  const details = { ...describe(request), requestHeaders: { ...headers } }
  const { cancel, requestHeaders = headers } = await ask(webRequest.beforeSend, request, details)
  return cancel ? undefined : (requestHeaders as Record<string, string>)
}

/** The status and headers that the page is to see, or undefined if the response is cancelled. */
export async function changeResponseHeaders(
  request: RequestInfo,
  statusCode: number,
  entries: Entry[],
): Promise<{ status: number; headers: Entry[] } | undefined> {
  const received: Headers = {}
  // Repeated headers share a key: two 'Set-Cookie' entries become one list of two values.
  for (const { name, value } of entries) (received[name] ??= []).push(value)
  const details = {
    ...describe(request),
    statusCode,
    statusLine: `HTTP/1.1 ${statusCode}`,
    responseHeaders: structuredClone(received),
  }
  const { cancel, statusLine, responseHeaders = received } = await ask(webRequest.received, request, details)
  if (cancel) return undefined
  // A listener may give a single string or a list; both become one entry per value.
  const headers = Object.entries(responseHeaders).flatMap(([name, values]) =>
    [values].flat().map(value => ({ name, value })),
  )
  // 'HTTP/1.1 404 Not Found' gives 404; without a status line the code stays as it was.
  return { status: Number(statusLine?.split(' ')[1] ?? statusCode), headers }
}

/**
 * Builds the fields that both stages share. The numeric id is made of the digits of the string, so
 * 'job-12.0' gives 120.
 */
function describe(request: RequestInfo) {
  const { id, kind: _, ...rest } = request
  return {
    ...rest,
    id: Number.parseInt(id.replace(/\D/g, ''), 10),
    resourceType: typeOf(request),
    timestamp: Date.now(),
    referrer: '',
  } as never as OnBeforeSendHeadersListenerDetails & OnHeadersReceivedListenerDetails
}
