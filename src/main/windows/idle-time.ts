import { powerMonitor } from '@/shell'
import { isSharedComputer } from '../cookies'
import { lumo } from '../lumo'

/** In seconds. A teacher who has left the mouse and keyboard alone for so long has gone. */
const longIdleTime = 900

interface Watched {
  /** The teacher can be at work without touching the computer. */
  isInUse: () => boolean
  onLeft: () => void
}

/** Reports each minute, on a shared computer only, if its teacher has left. */
export function followIdleTime({ isInUse, onLeft }: Watched): () => void {
  let timer: NodeJS.Timeout | undefined
  let usedAt = Date.now()

  function check(): void {
    // Whoever has just ended a lesson from the phone is still there.
    if (isInUse()) usedAt = Date.now()
    const unused = (Date.now() - usedAt) / 1000
    if (Math.min(unused, powerMonitor.getSystemIdleTime()) >= longIdleTime) onLeft()
  }
  function start(): void {
    clearInterval(timer)
    if (isSharedComputer()) timer = setInterval(check, 60_000)
  }
  start()
  const unsubscribe = lumo.store.subscribe(({ type, payload }) => {
    if (type === 'setNormalSet' && payload && 'shareddesktop' in payload) start()
  })
  return () => {
    unsubscribe()
    clearInterval(timer)
  }
}
