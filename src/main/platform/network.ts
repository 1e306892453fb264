import type { PingResult } from '@/shared/channels/system'
import { app, net } from '@/shell'
import { run } from './run'

interface Probe {
  host: string
  count: number
  /** Seconds for each request. */
  timeout: number
}

/** Measures the average round-trip time to a host. */
export async function ping({ host, count, timeout }: Probe): Promise<PingResult> {
  if (!/^\w[\w.-]*$/.test(host)) throw new Error('not a host name')
  const canEcho = app.isPackaged && process.platform !== 'linux'
  const times = canEcho ? await echo() : await timeAnswers(host, count, timeout)
  const average = times.reduce((sum, time) => sum + time, 0) / times.length
  return { alive: times.length > 0, avg: times.length > 0 ? average.toFixed(3) : 'unknown' }

  async function echo(): Promise<number[]> {
    const milliseconds = String(timeout * 1000)
    // IPv6 replies have no TTL to recognise them by. On macOS `ping` is IPv4 only.
    const args =
      process.platform === 'win32'
        ? ['-4', '-n', count, '-w', milliseconds]
        : ['-c', count, '-W', milliseconds]
    // `ping` exits with an error if there is no reply.
    return readEchoes(await run('ping', ...args.map(String), host).catch(() => ''))
  }
}

/** "Reply from 10.0.0.1: bytes=32 time=12ms TTL=54", in any language. A line without a TTL is not a reply. */
export function readEchoes(output: string): number[] {
  const replies = output.split('\n').filter(line => /\bttl=/i.test(line))
  return replies.flatMap(line => /[=<]\s*([\d.]+)\s*ms/.exec(line)?.[1] ?? []).map(Number)
}

/**
 * For development, where HTTP requests are timed: the stand-in service's names are known to the client only, and
 * Linux machines often have no `ping`.
 */
async function timeAnswers(host: string, count: number, timeout: number): Promise<number[]> {
  const times: number[] = []
  for (let request = 0; request < count; request++) {
    const started = performance.now()
    const signal = AbortSignal.timeout(timeout * 1000)
    const answer = await net.fetch(`https://${host}/`, { method: 'HEAD', signal }).catch(() => undefined)
    if (answer) times.push(performance.now() - started)
  }
  return times
}

/** Windows shows its elevation prompt before it runs this. */
const elevatedReset =
  "exit (Start-Process netsh -ArgumentList 'winsock reset' -Verb RunAs -Wait -PassThru -ErrorAction Stop).ExitCode"

/** Returns false if it fails or elevation is refused. */
export async function resetNetwork(): Promise<boolean> {
  try {
    if (process.platform === 'win32') await run('powershell', '-NoProfile', '-Command', elevatedReset)
    else await run('pkexec', 'netsh', 'winsock', 'reset')
    return true
  } catch (error) {
    console.error('[reset-network] exception:%s', error)
    return false
  }
}
