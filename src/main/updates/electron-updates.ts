import { UpdaterStatus } from '@/shared/constants'
import { platformProfile } from '@/shared/platform'
import type { UpdateInfo } from '@/shared/records/update'
import updater, { type UpdateInfo as Found } from 'electron-updater'
import { feedAddress } from './feed'
import type { FullUpdates, Report } from './full-updates'

/** Installs only what is signed by the publisher that the installed client names. */
export function electronUpdates(report: Report): FullUpdates {
  const { autoUpdater, CancellationToken } = updater
  autoUpdater.autoDownload = false
  autoUpdater.fullChangelog = true
  autoUpdater.disableWebInstaller = true
  autoUpdater.logger = { info: console.log, warn: console.log, error: console.error, debug: console.debug }
  const url = feedAddress(platformProfile(), process.arch)
  autoUpdater.setFeedURL({ provider: 'generic', url, channel: 'latest' })

  autoUpdater.on('checking-for-update', () => report({ status: UpdaterStatus.CHECKING }))
  autoUpdater.on('update-available', found =>
    report({ status: UpdaterStatus.AVAILABLE, info: asInfo(found) }),
  )
  autoUpdater.on('update-not-available', found =>
    report({ status: UpdaterStatus.NOAVAILABLE, info: asInfo(found) }),
  )
  autoUpdater.on('download-progress', ({ total, transferred, percent, bytesPerSecond }) =>
    report({ status: UpdaterStatus.DOWNLOAD, info: { total, transferred, percent, bytesPerSecond } }),
  )
  autoUpdater.on('update-downloaded', found =>
    report({ status: UpdaterStatus.DOWNLOADED, info: asInfo(found) }),
  )
  // The promises below report the same errors; an unhandled error event would throw.
  autoUpdater.on('error', () => {})

  return {
    check: () => autoUpdater.checkForUpdates(),
    download(signal) {
      const token = new CancellationToken()
      autoUpdater.autoInstallOnAppQuit = true
      signal.addEventListener('abort', () => {
        token.cancel()
        autoUpdater.autoInstallOnAppQuit = false
      })
      return autoUpdater.downloadUpdate(token)
    },
    install: () => autoUpdater.quitAndInstall(),
  }
}

const asInfo = ({ version, releaseNotes, releaseName, releaseDate }: Found): UpdateInfo => ({
  version,
  releaseNotes: Array.isArray(releaseNotes)
    ? releaseNotes.map(({ note }) => note).join(';')
    : (releaseNotes ?? undefined),
  releaseName: releaseName ?? undefined,
  releaseDate,
})
