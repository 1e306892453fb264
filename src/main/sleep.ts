import { powerMonitor } from '@/shell'
import { uptime } from 'node:os'
import { subscribe } from './subscribe'

/** Long enough to carry a closed laptop to the next room. In seconds. */
const shortSleep = 180

/** Reports each time that the computer wakes. After a long sleep, somebody else may have opened it, or elsewhere. */
export function followSleep(onWake: (sleptLong: boolean) => void): () => void {
  let sleepsSince = -Infinity
  return subscribe(powerMonitor, {
    suspend: () => {
      console.log('系统挂起')
      // On every system this goes on counting during sleep, which timers and `performance.now` may not. The clock does
      // too, but is often put right on waking.
      sleepsSince = uptime()
    },
    resume: () => {
      console.log('系统恢复')
      onWake(uptime() - sleepsSince > shortSleep)
    },
  })
}
