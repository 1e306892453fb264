/*
 * Hands the update dialog's messages to the updater, which is loaded by a dynamic import. Progress
 * goes to the window that asked, as the sender is passed along.
 */
import { lumo, type WindowKey } from '../lumo'
import { answer, listen } from './answer'

/**
 * Repeated imports yield the same module instance, so a cancel reaches the updater that started
 * the download.
 */
const updater = () => import('../updates/updater')

/** Channels of the update dialog. */
export function answerUpdates(): void {
  // Immediately: later it could delete the files of a new update.
  void updater().then(({ cleanUpAfterUpdate }) => cleanUpAfterUpdate())
  answer('check-for-updater', async ({ winName }) => {
    const { checkForUpdate } = await updater()
    // Not awaited: the page gets its answer before the check has ended. Without a `winName` no
    // check is made.
    if (winName) void checkForUpdate(lumo.windows[winName as WindowKey])
  })
  listen('start-check-update', async () => (await updater()).checkForUpdate())
  listen('download-update', async (_, sender) => (await updater()).downloadUpdate(sender))
  listen('cancel-download', async () => (await updater()).cancelDownload())
  listen('app-install', async () => (await updater()).quitAndInstall())
  listen('app-partupdates', async (_, sender) => (await updater()).checkForPartUpdates(sender))
}
