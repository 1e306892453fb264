import type { PingResult } from '@/shared/channels/system'
import { net } from '@/shell'
import { run } from './run'

interface Probe {
  host: string
  count: number
  /** Seconds for each request. */
  timeout: number
}

/** How long a host's echo takes. */
export async function ping({ host, count, timeout }: Probe): Promise<PingResult> {
  if (!/^\w[\w.-]*$/.test(host)) throw new Error('not a host name')
  const times = process.platform === 'linux' ? await timeAnswers(host, count, timeout) : await echo()
  const average = times.reduce((sum, time) => sum + time, 0) / times.length
  return { alive: times.length > 0, avg: times.length > 0 ? average.toFixed(3) : 'unknown' }

  async function echo(): Promise<number[]> {
    const milliseconds = String(timeout * 1000)
    const args =
      process.platform === 'win32' ? ['-n', count, '-w', milliseconds] : ['-c', count, '-W', milliseconds]
    // It ends as a failure when no reply has come.
    return readEchoes(await run('ping', ...args.map(String), host).catch(() => ''))
  }
}

/** "Reply from 10.0.0.1: bytes=32 time=12ms TTL=54", in any language. Without a TTL nobody has answered. */
export function readEchoes(output: string): number[] {
  const replies = output.split('\n').filter(line => /\bttl=/i.test(line))
  return replies.flatMap(line => /[=<]\s*([\d.]+)\s*ms/.exec(line)?.[1] ?? []).map(Number)
}

/** The machines that develop the client seldom have a "ping", nor a way out. Their hosts answer web requests. */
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

/** The system itself asks an administrator, and only then starts this. */
const elevatedReset =
  "exit (Start-Process netsh -ArgumentList 'winsock reset' -Verb RunAs -Wait -PassThru -ErrorAction Stop).ExitCode"

/** False when it has failed or nobody allows it. */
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
