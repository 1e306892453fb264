import { EventEmitter } from 'node:events'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { PassThrough, Writable } from 'node:stream'
import type { Clock } from './clock'
import type { Disk } from './disk'
import type { Line } from './line'
import type { School } from './school'
import type { Timers } from './timers'

const audio = 8
const reportInterval = 1000
/** The connection of a publisher that says nothing any more, in the receiver's eyes. */
const receiverTimeout = 20_000

interface Surroundings {
  clock: Clock
  line: Line
  school: School
  timers: Timers
}

/**
 * ffmpeg, as far as it pushes what it is given to an RTMP address. It ends if there is no connection; on a dead line only
 * with `-rw_timeout`.
 */
export function startFfmpeg(args: string[], stdio: unknown[], { clock, line, school, timers }: Surroundings) {
  const secret = typeof stdio[3] === 'number' ? readFileSync(`/proc/self/fd/${stdio[3]}`, 'utf8') : ''
  const address = args.at(-1)! + (/=(.*)\n/.exec(secret)?.[1] ?? '')
  const timeout = args.includes('-rw_timeout')
    ? Number(args[args.indexOf('-rw_timeout') + 1]) / 1000
    : Infinity
  let sink: ReturnType<School['receivePush']>
  let waiting = 0
  let beganAt = 0
  let silentFor = 0
  let hasEnded = false

  const stdin = new Writable({
    write(piece: Buffer, _encoding, done) {
      waiting += piece.length
      done()
    },
    // What is still to go out does so, if the line takes it.
    final(done) {
      done()
      if (line.carries) timers.setTimeout(() => end(0), 100)
    },
  })
  const child = Object.assign(new EventEmitter(), {
    ...{ stdin, stdout: new PassThrough(), stderr: new PassThrough() },
    kill: () => end(null, 'SIGKILL'),
  })

  function end(code: number | null, signal?: string): void {
    if (hasEnded) return
    hasEnded = true
    timers.clear(timer)
    const { end: close } = sink ?? {}
    if (close) clock.after(line.carries ? 0 : receiverTimeout, close)
    stdin.destroy()
    process.nextTick(() => child.emit('close', code, signal))
  }

  function push(): void {
    if (line.state === 'refusing') return end(1)
    if (!line.carries) {
      silentFor += reportInterval
      return silentFor > timeout ? end(1) : undefined
    }
    silentFor = 0
    // Its input may have ended while the line was dead.
    if (!waiting) return stdin.writableFinished ? end(0) : undefined
    waiting = 0
    beganAt ||= clock.now() - reportInterval
    sink ??= school.receivePush(address)
    if (!sink) {
      child.stderr.write('Server error: no such channel\n')
      return end(1)
    }
    const sent = clock.now() - beganAt
    sink.write({ type: audio, time: sent, body: Buffer.from([0xaf, 1]) })
    child.stdout.write(
      `frame=${sent / 100}\ntotal_size=${sent}\nout_time_us=${sent * 1000}\nprogress=continue\n`,
    )
  }
  const timer = timers.setInterval(push, reportInterval)
  return child
}

const conversionTime = 2000

/** ffmpeg, as far as it turns a recording into a file of another kind. */
export function convertFile(args: string[], timers: Timers, disk: Disk) {
  const [input, output] = [args[args.indexOf('-i') + 1]!, args.at(-1)!]
  const child = Object.assign(new EventEmitter(), {
    stderr: new PassThrough(),
    kill() {
      timers.clear(timer)
      process.nextTick(() => child.emit('close', null, 'SIGKILL'))
    },
  })
  const timer = timers.setTimeout(() => {
    const isPossible = existsSync(input) && !disk.isFull
    if (isPossible) copyFileSync(input, output)
    child.emit('close', isPossible ? 0 : 1)
  }, conversionTime)
  return child
}
