import type { Chance } from './chance'
import type { Clock } from './clock'
import type { HttpReply, HttpRequest, ReplyListener, School } from './school'
import type { SocketEnd } from './sockets'

/**
 * - slow: everything takes seconds
 * - refusing: no connection is possible, and open ones break off
 * - dead: nothing arrives, and nobody is told
 * - one-way: what the service sends is lost
 */
export const lineStates = ['good', 'slow', 'refusing', 'dead', 'one-way'] as const
export type LineState = (typeof lineStates)[number]

export interface CallListener extends ReplyListener {
  /** There is no connection. */
  onFail(): void
}

const repetitions = 20_000
/** The service gives a connection up from which nothing has come for so long. */
const patience = 90_000
/** Windows gives a connection up that isn't answered. */
const connectTimeout = 21_000

/** A computer's connection to the service. */
export class Line {
  private current: LineState = 'good'
  /** While its computer sleeps, nothing comes through. */
  isAsleep = false
  /** When it changed, or its sockets broke. */
  since = 0
  private readonly sockets = new Set<SocketEnd>()
  /** When the newest message of each socket arrives, so that none overtakes another. */
  private readonly arrivals = new WeakMap<object, number>()

  constructor(
    private readonly clock: Clock,
    private readonly chance: Chance,
    private readonly school: School,
    /** Tells the service whose it is. */
    private readonly address = '',
  ) {}

  get state(): LineState {
    return this.isAsleep ? 'dead' : this.current
  }

  /** Whether a connection can go on. */
  get carries(): boolean {
    return this.state === 'good' || this.state === 'slow'
  }

  become(state: LineState): void {
    if (state === this.current) return
    this.current = state
    this.since = this.clock.now()
    if (state !== 'refusing') return
    for (const socket of this.sockets) {
      this.break(socket)
      this.clock.after(0, () => socket.lose())
    }
  }

  /** The open sockets break without a word, as when the router gets a new address. New ones work. */
  breakSockets(): void {
    this.since = this.clock.now()
    for (const socket of this.sockets) this.break(socket)
  }
  private readonly broken = new WeakSet<SocketEnd>()

  private break(socket: SocketEnd): void {
    this.broken.add(socket)
    this.clock.after(patience, () => socket.peer.lose())
  }

  private delay(bytes = 0): number {
    if (this.state === 'slow') return this.chance.between(800, 6000) + bytes / 50
    return this.chance.between(5, 40) + Math.floor(bytes / 1000)
  }

  /** Returns what ends the call. */
  call(request: HttpRequest, listener: CallListener): () => void {
    const { clock, school } = this
    let hangUp = () => {}
    let hasEnded = false
    const end = () => {
      hasEnded = true
      hangUp()
    }
    if (this.state === 'refusing') {
      clock.after(2, () => hasEnded || listener.onFail())
      return end
    }
    let arrival = 0
    let isCutOff = false
    const back = (action: () => void) => {
      arrival = Math.max(arrival, clock.now() + this.delay())
      clock.after(arrival - clock.now(), () => {
        if (hasEnded || isCutOff) return
        // What follows a lost piece doesn't arrive either.
        isCutOff = !this.carries
        if (!isCutOff) action()
        else if (this.state === 'refusing') listener.onFail()
      })
    }
    clock.after(this.delay(request.body?.length), () => {
      if (hasEnded || this.state === 'dead') return
      if (this.state === 'refusing') return listener.onFail()
      const headers = { ...request.headers, 'x-forwarded-for': this.address }
      hangUp = school.answer(
        { ...request, headers },
        {
          onHead: reply => back(() => listener.onHead(dated(reply, clock.now()))),
          onData: piece => back(() => listener.onData(piece)),
          onEnd: isWhole => back(() => (isWhole ? listener.onEnd(true) : listener.onFail())),
        },
      )
    })
    return end
  }

  /** Calls back with the near end of a socket, or with nothing if there is no connection. */
  connect(url: string, headers: Record<string, string>, onResult: (socket?: SocketEnd) => void): void {
    const { clock } = this
    if (this.state === 'refusing') return void clock.after(2, () => onResult())
    let near: SocketEnd | undefined
    const giveUp = () =>
      void clock.after(connectTimeout, () => {
        near?.terminate()
        onResult()
      })
    const carry = (isBack: boolean) => {
      const direction = {}
      const waiting: (() => void)[] = []
      return (deliver: () => void) => {
        waiting.push(deliver)
        const arrival = Math.max(this.arrivals.get(direction) ?? 0, clock.now() + this.delay())
        this.arrivals.set(direction, arrival)
        clock.after(arrival - clock.now(), () => this.deliver(near, isBack, () => waiting.shift()!()))
      }
    }
    clock.after(this.delay(), () => {
      if (this.state === 'dead') return giveUp()
      if (this.state === 'refusing') return onResult()
      void this.school.connect(url, headers, carry(false), carry(true)).then(socket => {
        near = socket
        clock.after(this.delay(), () => {
          if (this.state === 'dead' || this.state === 'one-way') return giveUp()
          if (socket) {
            this.sockets.add(socket)
            socket.once('close', () => this.sockets.delete(socket))
          }
          onResult(socket)
        })
      })
    })
  }

  /** What is under way while the line is dead arrives once it is back, if that isn't long. */
  private deliver(socket: SocketEnd | undefined, isBack: boolean, action: () => void, waited = 0): void {
    if (socket && this.broken.has(socket)) {
      // The system repeats what isn't confirmed, and then gives the connection up.
      const sender = isBack ? socket.peer : socket
      return void this.clock.after(repetitions, () => sender.lose())
    }
    const isHeld = this.state === 'dead' || (this.state === 'one-way' && isBack)
    if (!isHeld) return action()
    const pause = 1000
    if (waited < 60_000) this.clock.after(pause, () => this.deliver(socket, isBack, action, waited + pause))
    else if (socket) this.break(socket)
  }
}

/** Node adds the date itself. */
const dated = (reply: HttpReply, now: number): HttpReply => ({
  ...reply,
  headers: { date: new Date(now).toUTCString(), ...reply.headers },
})
