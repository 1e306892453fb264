import { trackReporter } from '@/renderer/common/track-reporter'
import { useStore } from '@/store'

let isReported = false

/** Reports how long the client took to start, once per window. */
export function reportStartupTime(): void {
  const { reportLog } = useStore().state
  if (isReported || !reportLog) return
  isReported = true
  trackReporter.reportStartupTimeLog({ properties: { ...reportLog } })
}
