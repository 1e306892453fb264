/** The only place where the client starts ffmpeg. Arguments go to it as a list, never through a shell. */
import { isPushUrl } from '@/shared/push-url'
import { deployment } from '@/shared/deployment'
import { app } from '@/shell'
import {
  spawn,
  type ChildProcess,
  type ChildProcessWithoutNullStreams,
  type StdioOptions,
} from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { closeSync, openSync, unlinkSync, writeSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { cwd } from './platform/run'

/** `stopped`: by `stop`. Any other end is a failure, whatever the exit code. */
export type FfmpegEnd = 'stopped' | 'failed' | 'not-started'

export interface Ffmpeg {
  /** Feeds its standard input. */
  write: (bytes: Uint8Array) => void
  /** Closes the input so that it can finish, and kills it if it takes too long. */
  stop: () => Promise<FfmpegEnd>
  ended: Promise<FfmpegEnd>
  /** The bytes written that it has not read yet. */
  backlog: () => number
}

interface Listeners {
  /** Each line of its standard output. */
  onOutput?: (line: string) => void
  /** Each of its messages. They repeat the signed address: never log them. */
  onMessage?: (line: string) => void
}

const stopTimeout = 2000
/** This much unread input means that the receiver has stopped reading. */
const maxBacklog = 32 * 1024 * 1024

const running = new Set<ChildProcess>()

function ffmpegPath(): string {
  if (!app.isPackaged) return process.env['LUMORA_FFMPEG'] || 'ffmpeg'
  const supplied: string = deployment.ffmpegPath
  return supplied ? resolve(app.getAppPath(), supplied) : 'ffmpeg'
}

/** Starts ffmpeg with the address as its output. Throws unless that is an RTMP address. */
export function startPush(args: string[], pushUrl: string, listeners?: Listeners): Ffmpeg {
  if (!isPushUrl(pushUrl)) throw new Error('not an RTMP address')
  // Without its final slash, ffmpeg would leave out the second part of an application such as "live/instance/".
  const [, application, stream] = /^(\w+:\/\/[^/]+\/[^/?]+\/(?:[^/?]+\/)?)(.+)$/.exec(pushUrl) ?? []
  // Only on Windows are a program's arguments hidden from other users. It has no /dev/fd either.
  if (process.platform === 'win32' || !application) return startFfmpeg([...args, pushUrl], listeners)
  const options = openSecret(`rtmp_playpath=${stream}\n`)
  try {
    return startFfmpeg([...args, '-fpre', '/dev/fd/3', application], listeners, [options])
  } finally {
    closeSync(options)
  }
}

/** A file without a name, which only a program that gets the descriptor can read. */
function openSecret(text: string): number {
  const path = join(tmpdir(), randomUUID())
  const file = openSync(path, 'wx+', 0o600)
  unlinkSync(path)
  writeSync(file, text, 0) // at a given position, so that reading begins at the start
  return file
}

function startFfmpeg(args: string[], { onOutput, onMessage }: Listeners = {}, files: number[] = []): Ffmpeg {
  const stdio: StdioOptions = ['pipe', 'pipe', 'pipe', ...files]
  const child = spawn(ffmpegPath(), args, { cwd, stdio, windowsHide: true }) as ChildProcessWithoutNullStreams
  running.add(child)
  for (const [input, listener] of [
    [child.stdout, onOutput],
    [child.stderr, onMessage],
  ] as const) {
    if (listener) createInterface({ input }).on('line', listener)
    else input.resume()
  }
  child.stdin.on('error', () => {}) // a broken pipe is reported by the exit
  let isStopping = false

  const ended = new Promise<FfmpegEnd>(settle => {
    // Not the error itself: it lists the arguments.
    child.on('error', ({ code }: NodeJS.ErrnoException) => {
      console.error('[ffmpeg] could not be started:', code)
      settle('not-started')
    })
    child.once('close', (code, signal) => {
      if (!isStopping) console.error('[ffmpeg] ended unexpectedly:', signal ?? code)
      settle(isStopping ? 'stopped' : 'failed')
    })
  }).finally(() => running.delete(child))

  return {
    ended,
    backlog: () => child.stdin.writableLength,
    write(bytes) {
      if (child.stdin.writableLength > maxBacklog) child.kill('SIGKILL')
      else if (child.stdin.writable) child.stdin.write(bytes)
    },
    stop() {
      isStopping = true
      child.stdin.end()
      const timer = setTimeout(() => child.kill('SIGKILL'), stopTimeout)
      return ended.finally(() => clearTimeout(timer))
    },
  }
}

/** For work on files, which ends by itself. Rejects unless ffmpeg succeeds. */
export async function runFfmpeg(args: string[]): Promise<void> {
  const child = spawn(ffmpegPath(), args, { cwd, stdio: ['ignore', 'ignore', 'pipe'], windowsHide: true })
  running.add(child)
  let lastMessages = ''
  child.stderr.on('data', text => (lastMessages = (lastMessages + String(text)).slice(-500)))
  const [code, signal] = await once(child, 'close').finally(() => running.delete(child))
  if (code !== 0) throw new Error(`ffmpeg ended with ${signal ?? code}: ${lastMessages.trim()}`)
}

export const isFfmpegRunning = (): boolean => running.size > 0

/** For the client's exit. */
export function killAllFfmpeg(): void {
  for (const child of running) child.kill('SIGKILL')
}
