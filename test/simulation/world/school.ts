/*
 * Runs the service's program inside the simulation, on the story's clock and chance, and talks to
 * it without a network. `School.open` loads the program into a temporary folder, and the instance
 * then passes requests and sockets straight to the service. A request becomes a readable stream,
 * and the reply is a writable one that reports its head, pieces and end to a listener; `control`
 * builds on this to return parsed JSON. For sockets, `connect` makes a linked pair, of which the
 * service takes the far end through the replaced `ws` package. `close` must be called at the end,
 * as it stops the timers and removes the folder.
 */
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http'
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PassThrough, Readable, Writable } from 'node:stream'
import { updateKeyFile } from '../../../scripts/update-key'
import type { Lesson } from '../../../service/areas/lessons/lessons'
import type { Chance } from './chance'
import type { Clock } from './clock'
import { installProgram } from './installation'
import { meetingPort } from './meeting-port'
import { nodeGlobals, nodeNames } from './node'
import type * as ServiceProgram from '../programs/service'
import { loadProgram } from '../programs/programs'
import { SocketEnd, type Carry } from './sockets'

/**
 * The `url` must be absolute, since `incoming` parses it and takes the host from it. Header names
 * reach the service as written here, whereas Node lowers their case, so write them in lower case.
 */
export interface HttpRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: Buffer
}

export interface HttpReply {
  status: number
  headers: Record<string, string | string[]>
}

/**
 * The head comes at most once, and before the first piece. A request that ends early may get
 * `onEnd(false)` without any head.
 */
export interface ReplyListener {
  onHead(reply: HttpReply): void
  onData(piece: Buffer): void
  /** `isWhole` is false if the service hung up. */
  onEnd(isWhole: boolean): void
}

/** The stand-in service's own code, without a network around it. */
export class School {
  readonly service: ServiceProgram.Service

  private constructor(
    /** The service's modules, with which its records are read. */
    readonly code: typeof ServiceProgram,
    private readonly node: ReturnType<typeof nodeGlobals>,
    private readonly folder: string,
  ) {
    this.service = new code.Service(folder, { key: '', cert: '', spki: '' }, updateKeyFile())
    this.service.address = 'http://127.0.0.1'
  }

  static async open(clock: Clock, chance: Chance, console: Console): Promise<School> {
    const folder = mkdtempSync(join(tmpdir(), 'lumora-simulation-'))
    // The updates that it offers are made from the program beside it.
    installProgram(folder)
    // The child processes given here succeed at once, unlike those that `nodeGlobals` would
    // provide.
    const node = nodeGlobals({
      clock,
      chance,
      console,
      modules: { ws, qrcode, 'node:child_process': { spawn, execFile } },
      globals: { __filename: join(folder, 'out/service/main.js') },
    })
    const run = loadProgram('service', nodeNames)
    // The exports are filled while the program runs, so this must finish before `node.exports()`
    // is read.
    await run(node.globals)
    const school = new School(node.exports() as typeof ServiceProgram, node, folder)
    Object.assign(school.service.sfu, { port: Promise.resolve(meetingPort(chance.branch())) })
    return school
  }

  /** The service's record of a running lesson. */
  lesson(inviteCode: string): Lesson {
    // The result is undefined, despite its type, if no running lesson has this code.
    return this.code.lessons
      .runningLessons(this.service.worldOf(0)!)
      .find(one => one.inviteCode === inviteCode)!
  }

  /** Where a push to this address arrives. */
  receivePush(address: string) {
    // The key is what follows '/live/', so an address ending in '/live/abc' publishes 'abc'.
    // Without that part the key is empty.
    return this.service.rtmp.publish(address.split('/live/')[1] ?? '')
  }

  /** All lessons of a class, newest last. */
  lessonsOf(classroomId: number): Lesson[] {
    const { lessons } = this.service.worldOf(0)!
    return [...lessons.values()].filter(lesson => lesson.classroomId === classroomId)
  }

  /** Who is connected to which lesson. */
  get sockets() {
    return [...this.service.editions.values()][0]!.sockets
  }

  /** Returns what ends the request, as when the caller hangs up. */
  answer(request: HttpRequest, listener: ReplyListener): () => void {
    const response = new Response(listener)
    // If the service fails, the reply is destroyed, and the listener gets `onEnd(false)` instead
    // of waiting forever.
    this.service
      .answer(incoming(request), response as unknown as ServerResponse)
      .catch(() => response.destroy())
    return () => void response.destroy()
  }

  /** A call of the service's console. */
  control(path: string, body?: object): Promise<Record<string, unknown>> {
    const method = body ? 'POST' : 'GET'
    const headers = { 'content-type': 'application/json' }
    return new Promise((resolve, reject) => {
      // Stays 0 if the service hangs up before the head, so that the promise is rejected then,
      // too.
      let status = 0
      const pieces: Buffer[] = []
      this.answer(
        {
          method,
          url: `https://127.0.0.1/_control/${path}`,
          headers,
          body: body && Buffer.from(JSON.stringify(body)),
        },
        {
          onHead: reply => (status = reply.status),
          onData: piece => pieces.push(piece),
          onEnd: () => {
            const text = Buffer.concat(pieces).toString()
            if (status === 200) resolve(JSON.parse(text))
            else reject(new Error(`${path}: ${status} ${text}`))
          },
        },
      )
    })
  }

  /** The near end of a new socket, or undefined if the service refuses it. */
  async connect(url: string, headers: Record<string, string>, there: Carry, back: Carry) {
    const [near, far] = SocketEnd.pair(there, back)
    let isAccepted = false
    // Takes the place of the raw network connection. `handleUpgrade` below calls `accept` to get
    // the far end; a service that refuses calls `destroy`, which closes it.
    const connection = { accept: () => ((isAccepted = true), far), destroy: () => far.lose() }
    const request = incoming({ method: 'GET', url: url.replace('ws', 'http'), headers })
    await this.service.upgrade(request, connection as never, Buffer.alloc(0))
    // The service has to decide before `upgrade` resolves, as an acceptance after that would go
    // unnoticed here.
    return isAccepted ? near : undefined
  }

  close(): void {
    this.service.stop()
    this.node.timers.end()
    // The folder goes last, after the service has been told to stop and its timers are cleared.
    rmSync(this.folder, { recursive: true, force: true })
  }
}

type Connection = { accept(): SocketEnd }

/** What the service uses of the package. */
const ws = {
  WebSocket: SocketEnd,
  WebSocketServer: class {
    readonly clients = new Set<SocketEnd>()
    handleUpgrade(
      _request: unknown,
      connection: Connection,
      _head: Buffer,
      use: (end: SocketEnd) => void,
    ): void {
      const end = connection.accept()
      this.clients.add(end)
      // `SocketEnd` emits 'close' once, whichever side ended the connection, so `clients` holds
      // just the open ends.
      end.once('close', () => this.clients.delete(end))
      use(end)
    }
  },
}

/** Nobody scans them. */
const qrcode = { toBuffer: async () => Buffer.from('picture') }

/** Pictures and films are made at once, and nobody looks at them. */
function spawn(_program: string, args: string[]) {
  const child = Object.assign(new EventEmitter(), {
    stdin: new PassThrough(),
    stdout: new PassThrough(),
    stderr: new PassThrough(),
    kill() {},
  })
  // The last argument says where the result goes. For 'pipe:1' the input comes back unchanged as
  // the output, for '-' only the standard output gets something, and anything else is a path at
  // which a file is written.
  const target = args.at(-1)!
  if (target === 'pipe:1') {
    child.stdin.pipe(child.stdout)
    return child
  }
  if (target !== '-') writeFileSync(target, 'picture')
  child.stdout.end('film')
  // On the next tick the caller has had time to listen for 'close', and the file is already there.
  process.nextTick(() => child.emit('close', 0))
  return child
}

/** Texts are read aloud at once, too. */
function execFile(
  program: string,
  args: string[],
  _options?: object,
  onSound?: (...result: unknown[]) => void,
) {
  if (program !== 'espeak-ng') return spawn(program, args)
  const stdin = new PassThrough()
  // The sound is 44 zero bytes and then the text itself, so its size follows the text: 10 bytes of
  // text give 54. Only the first piece written to `stdin` counts.
  stdin.once('data', (text: Buffer) => onSound?.(null, Buffer.concat([Buffer.alloc(44), text])))
  return { stdin }
}

function incoming({ method, url, headers, body }: HttpRequest): IncomingMessage {
  const { host, pathname, search } = new URL(url)
  // As in Node, `url` has only the path and the query. The body arrives as a single piece, and
  // without one the stream ends at once. A `host` among the given headers wins over that of the
  // address, and `encrypted` makes the connection look like TLS.
  return Object.assign(Readable.from(body ? [body] : []), {
    ...{ method, url: pathname + search, headers: { host, ...headers } },
    socket: { encrypted: true },
  }) as unknown as IncomingMessage
}

/** What the service uses of Node's `ServerResponse`. */
class Response extends Writable {
  statusCode = 200
  headersSent = false
  private readonly headers: HttpReply['headers'] = {}

  constructor(private readonly listener: ReplyListener) {
    super()
    // Without a listener, an 'error' event would be thrown and could end the whole simulation.
    this.on('error', () => {})
    // A `Writable` closes after finishing as well as after being destroyed. `writableFinished`
    // tells the two apart, and `once` means that hanging up afterwards reports nothing more.
    this.once('close', () => listener.onEnd(this.writableFinished))
  }

  setHeader(name: string, value: string | string[]): void {
    this.headers[name.toLowerCase()] = value
  }

  hasHeader(name: string): boolean {
    return name.toLowerCase() in this.headers
  }

  writeHead(status: number, headers: OutgoingHttpHeaders = {}): this {
    this.statusCode = status
    // These replace headers of the same name set earlier. A list becomes one text here, `['a',
    // 'b']` giving 'a,b'; only `setHeader` keeps it a list.
    for (const [name, value] of Object.entries(headers)) this.setHeader(name, String(value))
    this.flushHeaders()
    return this
  }

  flushHeaders(): void {
    // `writeHead`, the first piece and the end all come through here, and only the first of them
    // sends the head. Later changes of `statusCode` aren't reported.
    if (this.headersSent) return
    this.headersSent = true
    this.listener.onHead({ status: this.statusCode, headers: this.headers })
  }

  override _write(piece: Buffer, _encoding: string, done: () => void): void {
    this.flushHeaders()
    this.listener.onData(piece)
    done()
  }

  override _final(done: () => void): void {
    // A reply without a body never reaches `_write`, so its head is sent here.
    this.flushHeaders()
    done()
  }
}
