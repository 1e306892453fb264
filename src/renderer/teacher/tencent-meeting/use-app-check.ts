import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'

const firstCheckDelay = 8000
const checkInterval = 5000
const maxChecks = 11

/** Returns a function that starts looking for the meeting's program. The checks end with the calling component. */
export function useAppCheck(onRunning: () => void): () => void {
  const { after } = useTimers()
  const name = bridge.platform === 'darwin' ? 'tencentmeeting' : 'wemeetapp'
  let cancel = () => {}

  async function check(count: number): Promise<void> {
    const program = await bridge.invoke('check-txmeet-launch', { name })
    if (program) after(checkInterval, onRunning)
    else if (count < maxChecks) schedule(checkInterval, count + 1)
  }

  function schedule(delay: number, count: number): void {
    cancel()
    cancel = after(delay, () => void check(count))
  }

  return () => schedule(firstCheckDelay, 1)
}
