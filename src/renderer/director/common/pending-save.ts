import { sleep } from '@/renderer/common/common-utils'

const longestWait = 3000

let pending: Promise<unknown> = Promise.resolve()

/** Registers a change of a scheme that is on its way to the service. */
export function trackSave(save: Promise<unknown>): void {
  pending = Promise.allSettled([pending, save]).then(() => {})
}

/** Waits briefly for the editor's last save, before the window closes or the scheme is loaded again. */
export async function savesSettled(): Promise<void> {
  await Promise.race([pending, sleep(longestWait)])
}
