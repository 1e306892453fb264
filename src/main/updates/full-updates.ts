import type { UpdateMessage } from '@/shared/records/update'

/**
 * Updates to a whole new version. The packaged client on Electron has a library for it, Linux a small client
 * of our own; both read the same kind of feed.
 */
export interface FullUpdates {
  check(): Promise<unknown>
  /** Fetches what the last check has found. Resolves when the package is complete and verified. */
  download(signal: AbortSignal): Promise<unknown>
  /** Ends the client and starts the new version. Throws if the package is missing; the client then runs on. */
  install(): void
}

export type Report = (message: UpdateMessage) => void

export async function openFullUpdates(report: Report): Promise<FullUpdates> {
  if (process.platform === 'linux') return (await import('./own-updates')).ownUpdates(report)
  return (await import('./electron-updates')).electronUpdates(report)
}
