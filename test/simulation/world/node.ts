/** What Node gives the programs of a story: its own modules, but with the story's time, chance, disk and network. */
import * as crypto from 'node:crypto'
import { EventEmitter } from 'node:events'
import { createRequire } from 'node:module'
import * as os from 'node:os'
import { PassThrough, Transform } from 'node:stream'
import * as timersPromises from 'node:timers/promises'
import { promisify } from 'node:util'
import * as zlib from 'node:zlib'
import type { Chance } from './chance'
import type { Clock } from './clock'
import { diskModules, type Disk } from './disk'
import { Timers, type Wakefulness } from './timers'

/**
 * Loads whatever the story doesn't replace; `require` below turns to it last.
 */
const realRequire = createRequire(import.meta.url)

/** Threads would finish at any moment. */
const synchronousZlib = {
  ...zlib,
  // Nothing comes out until the input ends: the pieces are gathered and then compressed by one
  // synchronous call in `flush`.
  createDeflate(options?: zlib.ZlibOptions): Transform {
    const pieces: Buffer[] = []
    return new Transform({
      transform(piece: Buffer, _encoding, done) {
        pieces.push(piece)
        done()
      },
      flush: done => done(null, zlib.deflateSync(Buffer.concat(pieces), options)),
    })
  },
}

/** With a callback, a thread would do it. */
function verifyAtOnce(...args: Parameters<typeof crypto.verify>): void {
  // Without its callback, `crypto.verify` returns the result directly. The last argument must
  // therefore be a callback, and it runs before this function returns.
  const onDone = args.pop() as unknown as (error: null, isValid: unknown) => void
  onDone(null, crypto.verify(...args))
}

/** A usual computer that has little to do. */
const idle = {
  cpus: () => Array.from({ length: 8 }, () => ({ times: { user: 0, nice: 0, sys: 0, irq: 0, idle: 0 } })),
  totalmem: () => 16e9,
  freemem: () => 8e9,
}

/** No other program can be started. */
const fail = () => {
  const child = Object.assign(new EventEmitter(), {
    ...{
      stdin: new PassThrough(),
      stdout: new PassThrough(),
      stderr: new PassThrough(),
      kill() {},
      unref() {},
    },
  })
  const error = Object.assign(new Error('spawn ENOENT'), { code: 'ENOENT' })
  // The error waits for the next tick, so that the caller can first attach listeners to the
  // returned child. If nobody listens it isn't emitted, because an `EventEmitter` throws an
  // 'error' that has no listener.
  process.nextTick(() => child.listenerCount('error') > 0 && child.emit('error', error))
  return child
}
const execFile = Object.assign(
  (...args: unknown[]) => {
    const child = fail()
    const done = args.at(-1)
    if (typeof done === 'function') child.on('error', done as () => void)
    return child
  },
  {
    // `promisify(execFile)` returns this function instead of wrapping the callback form. Its
    // promise carries `child`, as Node's does, and can only reject.
    [promisify.custom]: () => {
      const child = fail()
      return Object.assign(new Promise((_, reject) => child.on('error', reject)), { child })
    },
  },
)
export const childProcess = { spawn: fail, execFile, exec: execFile, fork: fail }

/** `Date` with the time of a clock. */
export function dateOf(now: () => number): DateConstructor {
  return new Proxy(Date, {
    // Only a call without arguments takes the clock's time; `new Date(0)` still means the epoch.
    // Passing `newTarget` on keeps subclasses of `Date` working.
    construct: (target, args, newTarget) =>
      Reflect.construct(target, args.length ? args : [now()], newTarget),
    // Without `new`, `Date` returns text and ignores its arguments, as the language has it.
    apply: () => new Date(now()).toString(),
    get: (target, name, receiver) => (name === 'now' ? now : Reflect.get(target, name, receiver)),
  })
}

/** `Math` with chance from the seed. */
export const mathOf = (chance: Chance): Math =>
  Object.create(Math, { random: { value: chance.random } }) as Math

/**
 * What a program gets from `setTimeout` and its like. The object stays the same while `refresh`
 * puts a new id into it, so a program can still clear a timer that was restarted.
 */
class NodeTimer {
  private id: number
  constructor(
    private readonly start: () => number,
    private readonly clear: (id: number) => void,
  ) {
    this.id = start()
  }
  readonly refresh = () => {
    // Clearing first keeps the earlier run from coming as well. A timer that has already fired
    // just starts again, since `clear` ignores an id that isn't running.
    this.clear(this.id)
    this.id = this.start()
    return this
  }
  readonly unref = () => this
  readonly ref = () => this
  /**
   * `Timers.clear` applies `Number` to what it is given, which turns this object into its current
   * id.
   */
  readonly [Symbol.toPrimitive] = () => this.id
}

export interface NodeOptions {
  clock: Clock
  chance: Chance
  console: Console
  wakefulness?: Wakefulness
  disk?: Disk
  /** In place of Node's own. */
  modules?: Record<string, unknown>
  globals?: Record<string, unknown>
}

/** The names of the globals that `nodeGlobals` provides. */
export const nodeNames = [
  ...['require', 'module', 'exports', 'importMeta', '__filename', '__dirname'],
  ...['setTimeout', 'setInterval', 'setImmediate', 'clearTimeout', 'clearInterval', 'clearImmediate'],
  ...['Date', 'Math', 'performance', 'console', 'process', 'fetch', 'AbortSignal'],
]

/** `end` stops all that the program has started. */
export function nodeGlobals({
  clock,
  chance,
  console,
  wakefulness,
  disk,
  modules = {},
  globals = {},
}: NodeOptions) {
  // What a timer's action throws is logged here, so it doesn't break off the clock's own run.
  const timers = new Timers(clock, error => console.error('Uncaught:', error), wakefulness)
  const timer = (start: () => number) => new NodeTimer(start, timers.clear)
  const sleep = (milliseconds?: number, value?: unknown, { signal }: { signal?: AbortSignal } = {}) =>
    new Promise((resolve, reject) => {
      if (signal?.aborted) return reject(signal.reason)
      const id = timers.setTimeout(() => resolve(value), milliseconds)
      // An abort after the time is up changes nothing: the timer is gone and the promise is
      // settled.
      signal?.addEventListener('abort', () => (timers.clear(id), reject(signal.reason)))
    })
  const own: Record<string, unknown> = {
    'node:timers/promises': { ...timersPromises, setTimeout: sleep, setImmediate: () => sleep(0) },
    ...diskModules(clock.now, disk),
    'node:zlib': synchronousZlib,
    'node:child_process': childProcess,
    'node:os': { ...os, ...idle, uptime: () => (clock.now() - clock.start) / 1000 + 600 },
    'node:crypto': {
      ...crypto,
      randomBytes: chance.bytes,
      randomUUID: chance.uuid,
      verify: verifyAtOnce,
      randomInt: (...range: number[]) => {
        // A single argument is the upper end, with 0 as the lower. `randomInt(5, 8)` adds 5 to
        // `chance.below(3)`.
        const [min, max] = range.length > 1 ? range : [0, range[0]]
        return min! + chance.below(max! - min!)
      },
    },
  }
  const programModule = { exports: {} as Record<string, unknown> }
  // The caller's `modules` win, then the replacements above, then Node itself. `require('os')`
  // finds nothing under `os` and then takes `node:os`. The prefix is added for `own` alone, so a
  // key in `modules` must be spelled as the program asks for it.
  const require = Object.assign(
    (name: string) => modules[name] ?? own[name] ?? own[`node:${name}`] ?? realRequire(name),
    { resolve: realRequire.resolve },
  )
  // Later entries win, so `globals` at the end can replace any of these, as the school does with
  // `__filename`. One function clears all three kinds of timer, because their ids come from the
  // same counter.
  const all: Record<string, unknown> = {
    ...{ require, module: programModule, exports: programModule.exports },
    ...{ importMeta: { url: import.meta.url }, __filename: '/program.js', __dirname: '/' },
    // The arguments stay in the closure, so that `refresh` can start the same timer again.
    setTimeout: (...args: Parameters<Timers['setTimeout']>) => timer(() => timers.setTimeout(...args)),
    setInterval: (...args: Parameters<Timers['setInterval']>) => timer(() => timers.setInterval(...args)),
    setImmediate: (action: () => void, ...args: unknown[]) =>
      timer(() => timers.setTimeout(action, 0, ...args)),
    ...{ clearTimeout: timers.clear, clearInterval: timers.clear, clearImmediate: timers.clear },
    ...{ Date: dateOf(clock.now), Math: mathOf(chance), process, fetch },
    AbortSignal: { any: AbortSignal.any.bind(AbortSignal), timeout: timers.signals() },
    // The program puts functions of its own in place of the console's.
    console: Object.create(console),
    performance: { now: () => clock.now() - clock.start, mark() {}, measure() {}, timeOrigin: clock.start },
    ...globals,
  }
  // `exports` is a function because the program may assign a new object to `module.exports` while
  // it runs. Call it once the program has run.
  return { globals: all, timers, exports: () => programModule.exports }
}
