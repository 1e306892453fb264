import { UpdaterStatus } from '@/shared/constants'
import { packageManifest } from '@/shared/manifest'
import { needsUpdate } from '@/shared/needs-update'
import { platformProfile } from '@/shared/platform'
import type { UpdateInfo } from '@/shared/records/update'
import { autoUpdater as systemUpdater } from '@/shell'
import updater, { type UpdateInfo as Found } from 'electron-updater'
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { lumo } from '../lumo'
import { feedAddress } from './feed'
import type { FullUpdates, Report } from './full-updates'

const onMac = process.platform === 'darwin'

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
  // An old installer is signed too, and the version that the feed names is not.
  if (autoUpdater instanceof updater.NsisUpdater) {
    const verify = autoUpdater.verifyUpdateCodeSignature
    autoUpdater.verifyUpdateCodeSignature = async (publishers, file) =>
      (await verify(publishers, file)) ??
      (needsUpdate(await versionOf(file), packageManifest.version) ? null : 'the installer is not newer')
  }
  // The promises below report the same errors; an unhandled error event would throw.
  autoUpdater.on('error', () => {})

  return {
    check: () => autoUpdater.checkForUpdates(),
    async download(signal) {
      const token = new CancellationToken()
      autoUpdater.autoInstallOnAppQuit = true
      signal.addEventListener('abort', () => {
        token.cancel()
        autoUpdater.autoInstallOnAppQuit = false
      })
      // macOS then unpacks the package and checks it itself.
      const accepted = onMac && once(systemUpdater, 'update-downloaded', { signal })
      await Promise.all([accepted, autoUpdater.downloadUpdate(token)])
    },
    install() {
      // There the system's updater closes all windows, and then ends and restarts the client.
      lumo.main.quitsWhenClosed = !onMac
      let failure: Error | undefined
      autoUpdater.once('error', error => (failure = error))
      autoUpdater.quitAndInstall()
      if (failure) throw failure
    },
  }
}

/** The version of an installer for Windows, from the file itself: some schools block PowerShell. */
async function versionOf(file: string): Promise<string> {
  const content = await readFile(file)
  const start = content.indexOf('VS_VERSION_INFO', 0, 'utf16le')
  if (start < 0) throw new Error('The installer has no version')
  // Its four numbers stand in pairs, the second of each pair first.
  return [52, 50, 56, 54].map(offset => content.readUInt16LE(start + offset)).join('.')
}

const asInfo = ({ version, releaseNotes, releaseName, releaseDate }: Found): UpdateInfo => ({
  version,
  releaseNotes: Array.isArray(releaseNotes)
    ? releaseNotes.map(({ note }) => note).join(';')
    : (releaseNotes ?? undefined),
  releaseName: releaseName ?? undefined,
  releaseDate,
})
