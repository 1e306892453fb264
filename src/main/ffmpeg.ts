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

/** Totals since a push began. */
export interface PushReport {
  /** Undefined for a push without video. */
  frames?: number
  bytes: number
  /** The length of the stream so far, in milliseconds. */
  time: number
}

export interface Ffmpeg {
  /** Feeds its standard input. */
  write: (bytes: Uint8Array) => void
  /** Closes the input. What has been written still goes out, for as long as the network takes it. */
  stop: () => Promise<FfmpegEnd>
  kill: () => void
  ended: Promise<FfmpegEnd>
  /** The bytes written that it has not read yet. */
  backlog: () => number
}

interface PushOptions {
  /** About twice a second, once the receiver has accepted the stream. */
  onProgress?: (report: PushReport) => void
  /** Each of its messages. They repeat the signed address: never log them. */
  onMessage?: (line: string) => void
  /** Unread bytes of the input with which it counts as failed. */
  maxBacklog?: number
}

/** A push that is to stop is killed once nothing has gone out for so long. */
const stopTimeout = 2000

const running = new Set<ChildProcess>()
/** The ends of all pushes that were told to stop. */
const stopping = new Set<Promise<FfmpegEnd>>()

function ffmpegPath(): string {
  if (!app.isPackaged) return process.env['LUMORA_FFMPEG'] || 'ffmpeg'
  const supplied: string = deployment.ffmpegPath
  return supplied ? resolve(app.getAppPath(), supplied) : 'ffmpeg'
}

/** Starts ffmpeg with the address as its output. Throws unless that is an RTMP address. */
export function startPush(args: string[], pushUrl: string, options?: PushOptions): Ffmpeg {
  if (!isPushUrl(pushUrl)) throw new Error('not an RTMP address')
  // Without its final slash, ffmpeg would leave out the second part of an application such as "live/instance/".
  const [, application, stream] = /^(\w+:\/\/[^/]+\/[^/?]+\/(?:[^/?]+\/)?)(.+)$/.exec(pushUrl) ?? []
  // Only on Windows are a program's arguments hidden from other users. It has no /dev/fd either.
  if (process.platform === 'win32' || !application) return startFfmpeg([...args, pushUrl], options)
  const secret = openSecret(`rtmp_playpath=${stream}\n`)
  try {
    return startFfmpeg([...args, '-fpre', '/dev/fd/3', application], options, [secret])
  } finally {
    closeSync(secret)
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

function startFfmpeg(
  args: string[],
  { onProgress, onMessage, maxBacklog = 32 * 1024 * 1024 }: PushOptions = {},
  files: number[] = [],
): Ffmpeg {
  const stdio: StdioOptions = ['pipe', 'pipe', 'pipe', ...files]
  const options = { cwd, stdio, windowsHide: true }
  const allArgs = ['-nostats', '-progress', 'pipe:1', ...args]
  const child = spawn(ffmpegPath(), allArgs, options) as ChildProcessWithoutNullStreams
  running.add(child)
  let sent = 0
  let lines: Record<string, string> = {}
  createInterface({ input: child.stdout }).on('line', line => {
    const [key = '', value = ''] = line.split('=')
    lines[key] = value
    if (key !== 'progress') return
    const { frame, total_size: bytes, out_time_us: time } = lines
    lines = {}
    sent = Number(bytes) || 0
    if (value !== 'continue') return
    const frames = frame === undefined ? undefined : Number(frame)
    onProgress?.({ frames, bytes: sent, time: Number(time) / 1000 || 0 })
  })
  if (onMessage) createInterface({ input: child.stderr }).on('line', onMessage)
  else child.stderr.resume()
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
    kill: () => void child.kill('SIGKILL'),
    backlog: () => child.stdin.writableLength,
    write(bytes) {
      if (child.stdin.writableLength > maxBacklog) child.kill('SIGKILL')
      else if (child.stdin.writable) child.stdin.write(bytes)
    },
    stop() {
      isStopping = true
      stopping.add(ended)
      child.stdin.end()
      let before = sent
      const timer = setInterval(() => {
        if (sent === before) child.kill('SIGKILL')
        before = sent
      }, stopTimeout)
      return ended.finally(() => clearInterval(timer))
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

/** Resolves once nothing more goes out from the pushes that were told to stop. */
export const pushesStopped = (): Promise<unknown> => Promise.all(stopping)

/** For the client's exit. */
export function killAllFfmpeg(): void {
  for (const child of running) child.kill('SIGKILL')
}
