import { sleep } from '@/renderer/common/common-utils'

const longestWait = 3000

let pending: Promise<unknown> = Promise.resolve()

/** Registers a change of a scheme that is on its way to the service. */
export function trackSave(save: Promise<unknown>): void {
  pending = Promise.allSettled([pending, save]).then(() => {})
}

/** Settles with the changes that are on their way now. */
export const pendingSaves = (): Promise<unknown> => pending

/** The result of a save, or undefined if it takes too long to keep the teacher waiting. */
export async function waitBriefly<Result>(save: Promise<Result>): Promise<Result | undefined> {
  return Promise.race([save, sleep(longestWait).then(() => undefined)])
}

/** Waits briefly for the editor's last save, before the window closes or the scheme is loaded again. */
export async function savesSettled(): Promise<void> {
  await waitBriefly(pending)
}
