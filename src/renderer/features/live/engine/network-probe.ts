import { deployment } from '@/shared/deployment'

const interval = 3000
const timeout = 8000
/** The round trips, in milliseconds, above which the quality is one step worse. */
const steps = [300, 1000, 2000, 4000]

export const noConnection = 6

/** Rates the way to the service, from 1 to 6, until the returned function is called. */
export function probeNetwork(report: (quality: number) => void): () => void {
  let timer: number | undefined
  let isStopped = false

  async function probe(): Promise<void> {
    const started = performance.now()
    const quality = await fetch(deployment.webSite, {
      method: 'HEAD',
      mode: 'no-cors',
      cache: 'no-store',
      credentials: 'omit',
      signal: AbortSignal.timeout(timeout),
    }).then(
      () => 1 + steps.filter(step => performance.now() - started > step).length,
      () => noConnection,
    )
    if (isStopped) return
    timer = window.setTimeout(probe, interval)
    report(quality)
  }

  void probe()
  return () => {
    isStopped = true
    window.clearTimeout(timer)
  }
}
