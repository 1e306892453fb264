/*
 * Connects programs within one process, in place of Node's `net`. Programs that are given the same
 * `servers` map can reach each other: a server enters a function under its address, and `connect`
 * looks it up, links two pipe ends and hands the far one over. Data, closing and connecting all
 * pass through the clock with a delay of 0, so the other side never reacts inside the call that
 * caused it. Each module also notes its own pipes and addresses, so that `end` takes down just
 * those.
 */
import { EventEmitter } from 'node:events'
import { Duplex } from 'node:stream'
import type { Clock } from './clock'

/** One of a local connection's two ends. */
class PipeEnd extends Duplex {
  readyState: 'opening' | 'open' | 'closed' = 'open'
  other?: PipeEnd

  constructor(private readonly clock: Clock) {
    super()
    this.once('close', () => (this.readyState = 'closed'))
  }

  override _read(): void {}

  /**
   * The other end is looked up at the time of writing, so a program must wait for 'connect' before
   * it writes. `done` comes at once, so a slow reader doesn't hold the writer back.
   */
  override _write(piece: Buffer, _encoding: string, done: () => void): void {
    const { other } = this
    this.clock.after(0, () => other?.destroyed === false && other.push(piece))
    done()
  }

  override _destroy(error: Error | null, done: (error: Error | null) => void): void {
    const { other } = this
    // The other end then does the same in return, but finds this one destroyed, and there it
    // stops.
    this.clock.after(0, () => other?.destroyed === false && other.destroy())
    done(error)
  }

  /**
   * Ending the writing side closes the whole connection; there is no half-open state.
   */
  override _final(done: () => void): void {
    done()
    this.destroy()
  }
}

type Accept = (socket: PipeEnd) => void

/** Node's `net` for a program. Nothing leaves its computer. `end` breaks the program's connections and closes its servers. */
export function netModule(clock: Clock, servers: Map<string, Accept>) {
  const own = new Set<PipeEnd>()
  const addresses = new Set<string>()
  const end = () => {
    for (const address of addresses) servers.delete(address)
    // Without listeners the ended program hears nothing of it, while the other ends still close.
    for (const pipe of own) pipe.removeAllListeners().destroy()
  }
  const addressOf = (where: unknown) => {
    const { path, port } =
      typeof where === 'object' ? (where as { path?: string; port?: number }) : { path: where }
    // A port and its text are the same address: `{ port: 9008 }` and a plain `9008` both give
    // '9008'.
    return String(path ?? port)
  }

  class Server extends EventEmitter {
    private address?: string

    constructor(private readonly accept: Accept) {
      super()
    }

    listen(where: unknown, onListening?: () => void): this {
      const address = addressOf(where)
      // The delay lets the caller attach listeners for 'listening' and 'error' after this call.
      clock.after(0, () => {
        if (servers.has(address))
          return this.emit('error', Object.assign(new Error('address in use'), { code: 'EADDRINUSE' }))
        addresses.add((this.address = address))
        servers.set(address, pipe => {
          own.add(pipe)
          this.accept(pipe)
        })
        onListening?.()
        this.emit('listening')
      })
      return this
    }

    close(onClosed?: () => void): this {
      // The shared entry goes only if the address is still noted as this program's, so closing
      // twice doesn't remove another program's server that took it in between. Open connections
      // stay.
      if (this.address !== undefined && addresses.delete(this.address)) servers.delete(this.address)
      clock.after(0, () => {
        onClosed?.()
        this.emit('close')
      })
      return this
    }

    unref = () => this
  }

  function connect(where: unknown): PipeEnd {
    const near = new PipeEnd(clock)
    own.add(near)
    near.readyState = 'opening'
    clock.after(0, () => {
      const accept = servers.get(addressOf(where))
      if (!accept) return near.destroy(Object.assign(new Error('nobody listens'), { code: 'ENOENT' }))
      const far = new PipeEnd(clock)
      Object.assign(near, { other: far, readyState: 'open' })
      far.other = near
      // The server gets its end first, so it can listen on it before the client hears 'connect'
      // and writes.
      accept(far)
      near.emit('connect')
    })
    return near
  }

  const createServer = (accept: Accept) => new Server(accept)
  return { module: { createServer, connect, createConnection: connect }, end }
}
