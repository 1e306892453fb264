/*
 * Puts the parts of the service together and leads what arrives at its listener to them. An HTTP
 * request passes the cross-origin rules, the journal and the injected faults, then goes by host to
 * storage, updates, crash reports or a route; what fails on the way ends in one refusal. A
 * WebSocket upgrade takes a shorter path to the SFU, an area or an edition's lesson sockets.
 * Editions hold the state and are replaced at a reset, while the routers are filled once and stay.
 * `startService` loads the certificate, builds the service, listens, and only then knows the
 * address.
 */
import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline, Readable, type Duplex } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { deployment } from '@/shared/deployment'
import { sfuPath } from '@/shared/sfu-messages'
import { areas } from './areas'
import { Sfu } from './areas/sfu/sfu'
import type { Area } from './core/area'
import { Edition } from './core/edition'
import { addressOf, hosts, storageHosts, mainHost, type Address } from './core/address'
import { loadCertificate, type Certificate } from './core/certificate'
import { ServiceError } from './core/errors'
import { receiveReport } from './crash-reports'
import { Faults, type Fault } from './core/faults'
import { allowOurPages, answerPreflight, parseBody, readBody } from './core/http'
import { Journal, type RequestEntry } from './core/journal'
import { listen, type ListenerHandlers } from './core/listener'
import { listenOnUsualPort } from './core/port'
import { localized } from './core/localized'
import { Call, envelope, Raw, refusalEnvelope, Router, type SignedInCall } from './core/router'
import { Captcha } from './areas/captcha/captcha'
import { greeting } from './greeting'
import { findPageFile } from './page-files'
import { RtmpReceiver } from './rtmp/receiver'
import { answerOss } from './storage/oss'
import { answerStorage } from './storage/requests'
import { Storage } from './storage/storage'
import { Updates } from './updates/updates'
import type { World } from './core/world'

export interface ServiceOptions {
  /** 0 takes the port of the last start with this data folder if it is free, else any. */
  port: number
  /** Folder for the certificate and for uploaded files. */
  data: string
  /** File with the private key that signs new versions of the client. */
  updateKey?: string
}

export class Service {
  readonly journal = new Journal()
  readonly faults = new Faults()
  readonly captcha = new Captcha()
  readonly rtmp = new RtmpReceiver()
  /**
   * By host name. A reset puts new editions under the same names, so an edition must be looked up
   * for each use and not kept.
   */
  readonly editions = new Map<string, Edition>()
  readonly storage: Storage
  readonly updates: Updates
  readonly sfu: Sfu
  readonly areas: readonly Area[] = areas
  private readonly editionRouter = new Router()
  /**
   * Routers of the hosts that do not answer with the editions' paths.
   */
  private readonly hostRouters = new Map<string, Router>()
  /** Base URL for an ordinary browser; set once the service listens. */
  address = ''

  constructor(dataFolder: string, certificate: Certificate, updateKey?: string) {
    this.sfu = new Sfu(certificate)
    this.storage = new Storage(dataFolder)
    this.updates = new Updates(updateKey && readFileSync(updateKey, 'utf8'))
    // Done here and not in `reset`: routes hold no edition, and adding them a second time would
    // throw.
    for (const area of areas) this.addRoutes(area)
    this.createEditions()
  }

  private addRoutes({ routes, hostRoutes = {} }: Area): void {
    routes?.(this.editionRouter)
    for (const [host, add] of Object.entries(hostRoutes)) {
      // Areas may share a host, so the router that an earlier one made is kept and added to.
      if (!this.hostRouters.has(host)) this.hostRouters.set(host, new Router())
      add(this.hostRouters.get(host)!)
    }
  }

  private createEditions(): void {
    for (const [index, host] of Object.entries(deployment.editionHosts)) {
      // An empty place in the list makes no edition, but still counts: in ['a', '', 'c'] the last
      // one keeps the number 2.
      if (host) this.editions.set(host, new Edition(Number(index), host, areas, this.journal))
    }
  }

  /** Ends all sockets, timers and held requests. */
  stop(): void {
    for (const edition of this.editions.values()) edition.discard()
    this.sfu.clear()
    this.rtmp.clear()
  }

  worldOf(index: number): World | undefined {
    // The map goes by host, so a number has to be searched for. A number without an edition gives
    // undefined.
    return [...this.editions.values()].find(({ world }) => world.edition === index)?.world
  }

  /** Restores the state of a fresh start. */
  reset(): void {
    // Must come first: once `createEditions` has replaced the editions in the map, the old ones
    // could no longer be reached to end their sockets and timers.
    this.stop()
    this.createEditions()
    this.captcha.clear()
    this.storage.clear()
    this.faults.clear()
    this.updates.reset()
    this.journal.clear()
  }

  /** Address of the phone page of an edition, for any browser on this machine. */
  phonePage({ host }: World, query: Record<string, string> = {}): string {
    // The main edition needs no prefix, because it also answers for hosts that are no edition's.
    // Another one is named in the path, as in `/_host/<its host>/phone/?a=1`.
    const prefix = host === mainHost ? '' : `/_host/${host}`
    const search = new URLSearchParams(query).toString()
    return `${this.address}${prefix}/phone/${search && `?${search}`}`
  }

  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = addressOf(request)
    // The service's own pages and controls stay out of the journal and are spared the faults, so
    // they keep working while a test makes everything else fail.
    const isTool = /^\/(_control|phone|assets)\//.test(address.path)
    if (!isTool) allowOurPages(request, response)
    // A preflight ends here, before the journal and the faults, so neither takes it for the
    // request that it announces.
    if (request.method === 'OPTIONS') return answerPreflight(request, response)
    const entry = isTool ? undefined : this.logRequest(request, address)
    try {
      const fault = isTool ? undefined : this.faults.take(address, request.headers['user-agent'])
      // False means that the connection is already destroyed and nothing may be written any more.
      if (fault && !(await applyFault(fault, response))) return
      if (storageHosts.includes(address.host)) {
        await answerStorage(this.storage, request, response, address)
      } else if (address.host === hosts.oss) {
        await answerOss(this.storage, request, response, address)
      } else if (address.host === hosts.updates) {
        await this.updates.answer(response, address.path)
      } else if (address.host === hosts.crashReports) {
        const report = await receiveReport(request, address.path)
        if (entry) entry.body = report
        send(response, 200, '{}', 'application/json')
      } else {
        await this.answerCall(request, response, address, entry)
      }
    } catch (error) {
      this.refuse(response, address, error, entry)
    } finally {
      if (entry) {
        // Set in `finally`, so refused requests have it too. For a streamed body the time ends
        // when the stream was started, not when it was sent.
        entry.status = response.statusCode
        entry.took = Date.now() - entry.time
      }
    }
  }

  private logRequest(request: IncomingMessage, { host, path, query }: Address): RequestEntry {
    const { method = 'GET', headers } = request
    // Of a repeated query name the last value stays: `a=1&a=2` becomes { a: '2' }.
    const entry = { method, host, path, query: Object.fromEntries(query), headers }
    return this.journal.request({ kind: 'request', ...entry }, JSON.stringify(entry).length * 2)
  }

  private async answerCall(
    request: IncomingMessage,
    response: ServerResponse,
    address: Address,
    entry?: RequestEntry,
  ): Promise<void> {
    const { method = 'GET', headers } = request
    const { host, path, query, base } = address
    // Page files go before routes, so a route with the path of a page would not be reached by GET.
    const file = ['GET', 'HEAD'].includes(method) && findPageFile(path)
    if (file) {
      // The client embeds these pages all the same.
      if (this.editions.has(host)) response.setHeader('X-Frame-Options', 'SAMEORIGIN')
      return send(response, 200, file.body, file.type)
    }

    // A host with a router of its own does not fall back on the editions' paths; what it lacks is
    // refused as unknown.
    const route = (this.hostRouters.get(host) ?? this.editionRouter).find(method, path)
    const edition = this.editions.get(host) ?? this.editions.get(mainHost)!
    // Read before the route is checked, so that the journal also shows the body of a request that
    // nothing answers.
    const bytes = await readBody(request)
    const body = parseBody(bytes, headers['content-type'])
    if (entry && body !== undefined) {
      entry.body = body
      this.journal.grow(entry, bytes.length * 2)
    }
    if (!route) {
      if (entry) entry.unknown = true
      throw new ServiceError(404, `nothing answers ${method} ${path} yet`, { status: 404 })
    }

    const hungUp = new AbortController()
    // The event also comes after a reply that was sent in full, so an aborted signal alone does
    // not tell that the client gave up early.
    response.once('close', () => hungUp.abort())
    // Later ones win: with `id=1` in the query, 2 in the body and 3 in the path, the handler sees
    // 3. A missing body adds nothing.
    const fields = { ...Object.fromEntries(query), ...(body as object), ...route.parameters }
    const call = new Call(this, edition, {
      method,
      path,
      headers,
      fields,
      body,
      base,
      hungUp: hungUp.signal,
    })
    let answer: unknown
    try {
      answer = await route.answer(call)
    } catch (error) {
      // Read only now, since the person may become known while the route answers. Without one,
      // `localized` gets no language.
      const { person } = call as Partial<SignedInCall>
      if (error instanceof ServiceError) error.message = localized(error.message, person?.language)
      throw error
    } finally {
      if (entry) entry.person = (call as Partial<SignedInCall>).person?.name
    }
    // Reached only on success: headers that a handler set before it threw are not sent.
    for (const [name, value] of Object.entries(call.reply)) response.setHeader(name, value)
    if (answer instanceof Raw) return send(response, answer.status, answer.body, answer.type)
    if (entry) entry.replyHeaders = call.reply
    this.reply(response, call.status, envelope(path, answer), entry)
  }

  private reply(response: ServerResponse, status: number, reply: unknown, entry?: RequestEntry): void {
    // Turned into text once, so the journal's copy and the reply that is sent have the same
    // content.
    const text = JSON.stringify(reply)
    if (entry) {
      entry.reply = JSON.parse(text) // a copy: the answer may be a live record of the world
      this.journal.grow(entry, text.length * 2)
    }
    send(response, status, text, 'application/json; charset=utf-8')
  }

  private refuse(response: ServerResponse, { path }: Address, error: unknown, entry?: RequestEntry): void {
    // After the headers it is too late for another status. Breaking the connection off at least
    // shows the client that the body is incomplete.
    if (response.headersSent || response.destroyed) return void response.destroy()
    if (!(error instanceof ServiceError)) console.error(`${path} failed:`, error)
    // The cause of an unexpected error goes to the console; the client learns only that it failed.
    const refusal = error instanceof ServiceError ? error : new ServiceError(500, 'failed', { status: 500 })
    this.reply(response, refusal.status, refusalEnvelope(path, refusal), entry)
  }

  async upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): Promise<void> {
    const { host, path } = addressOf(request)
    const edition = this.editions.get(host)
    // Of a fault only the delay has a meaning here. { delayMs: 100 } connects after 100 ms, while
    // one with just a status or a code breaks the connection off.
    const fault = this.faults.take({ host, path }, request.headers['user-agent'])
    if (fault?.delayMs) await sleep(fault.delayMs)
    if (fault && !fault.delayMs) return void connection.destroy()
    if (host === hosts.sfu && path === sfuPath) return this.sfu.accept(request, connection, head)
    // The first area that names this host and path takes the connection.
    const accept = this.areas.map(area => area.hostSockets?.[host]?.[path]).find(Boolean)
    if (accept) return accept(this, request, connection, head)
    // Unlike HTTP requests, sockets of an unknown host do not go to the main edition.
    if (path !== '/wsapp/' || !edition) return void connection.destroy()
    edition.sockets.accept(request, connection, head)
  }
}

/** Applies an injected fault. Returns true if the request should still be handled. */
async function applyFault(fault: Fault, response: ServerResponse): Promise<boolean> {
  if (fault.drop) {
    response.destroy()
    return false
  }
  // A delay can be combined with a failure: { delayMs: 50, status: 503 } waits first and then
  // refuses. What is thrown here passes through `refuse` and is journaled like a real refusal.
  if (fault.delayMs) await sleep(fault.delayMs)
  if (fault.status) throw new ServiceError(fault.status, 'made to fail', { status: fault.status })
  if (fault.code) throw new ServiceError(fault.code, 'made to fail')
  return true
}

function send(response: ServerResponse, status: number, body: Raw['body'], type: string): void {
  // The length of a stream is not known beforehand, so it goes out without a `Content-Length`.
  if (body instanceof Readable) {
    response.writeHead(status, {
      'Content-Type': type,
      'Cache-Control': 'no-store',
      // Otherwise a browser holds back the first 1,024 bytes of a text until it knows what they are.
      'X-Content-Type-Options': 'nosniff',
    })
    // Destroys the source if the client leaves, so that it does not stay open. There is nobody
    // left to tell about the error.
    return void pipeline(body, response, () => {})
  }
  // A held request may get its answer after its client has left.
  if (response.destroyed) return
  // Counted in bytes, not characters: 'é' has length 1 but takes two, and a smaller number would
  // cut the text short.
  response.writeHead(status, {
    'Content-Type': type,
    'Content-Length': Buffer.byteLength(body),
    'Cache-Control': 'no-store',
  })
  response.end(body)
}

export interface RunningService {
  /** Where an ordinary browser finds the phone page and the console. */
  address: string
  /**
   * The port really taken, also where 0 was asked for.
   */
  port: number
  /** Fingerprint of the certificate, for the browser that is to trust it. */
  spki: string
  /** Host names that must resolve to this service. */
  hosts: string[]
  /** Lines to print at start-up. */
  greeting: string[]
  service: Service
  close: () => Promise<void>
}

/**
 * Rejects if the certificate, the update key or the port cannot be had; a caller that gets a
 * result has a listening service and must `close` it.
 */
export async function startService({ port, data, updateKey }: ServiceOptions): Promise<RunningService> {
  const certificate = await loadCertificate(data)
  const service = new Service(data, certificate, updateKey)
  const handlers: ListenerHandlers = {
    // A malformed request closes its connection; it must not crash the service.
    request: (request, response) => void service.answer(request, response).catch(() => response.destroy()),
    upgrade: (request, connection, head) =>
      void service.upgrade(request, connection, head).catch(() => connection.destroy()),
    // Needs no `catch` like the others: `accept` itself handles a publisher that leaves or sends
    // nonsense.
    rtmp: socket => void service.rtmp.accept(socket),
  }
  const listenOn = (wanted: number) => listen(wanted, certificate, handlers)
  // Port 0 counts as none, which leaves the choice to the port remembered in the data folder. A
  // port that was named is tried as it is.
  const listener = await (port ? listenOn(port) : listenOnUsualPort(data, listenOn))
  // `phonePage` and the greeting build on this address, so it has to be set before the greeting is
  // made.
  service.address = `http://127.0.0.1:${listener.port}`
  return {
    address: service.address,
    port: listener.port,
    spki: certificate.spki,
    hosts: [...service.editions.keys(), ...Object.values(hosts)],
    greeting: greeting(service.editions.get(mainHost)!.world, service.address),
    service,
    async close() {
      // Sockets and held requests end before the listener does, so no edition is still at work
      // when the port is given up.
      service.stop()
      await service.sfu.close()
      return listener.close()
    },
  }
}
