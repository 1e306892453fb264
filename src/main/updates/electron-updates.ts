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
import { checkSignature } from './program-package'

const onMac = process.platform === 'darwin'

export function electronUpdates(report: Report): FullUpdates {
  const { autoUpdater, CancellationToken } = updater
  autoUpdater.autoDownload = false
  autoUpdater.fullChangelog = true
  autoUpdater.disableWebInstaller = true
  autoUpdater.logger = { info: console.log, warn: console.log, error: console.error, debug: console.debug }
  const url = feedAddress(platformProfile(), process.arch)
  autoUpdater.setFeedURL({ provider: 'generic', url, channel: 'latest' })

  autoUpdater.on('checking-for-update', () => report({ status: UpdaterStatus.CHECKING }))
  let offered = ''
  autoUpdater.on('update-available', found => {
    offered = new URL(found.files[0]?.url ?? '', url).href
    report({ status: UpdaterStatus.AVAILABLE, info: asInfo(found) })
  })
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
    async download(signal) {
      const token = new CancellationToken()
      const address = offered
      if (autoUpdater instanceof updater.NsisUpdater) {
        // The library's own check accepts every installer on computers that block PowerShell.
        autoUpdater.verifyUpdateCodeSignature = async (_publishers, file) => {
          const installer = await readFile(file)
          await checkSignature(installer, address, signal)
          // An old installer is signed too, and the version that the feed names is not.
          return needsUpdate(versionOf(installer), packageManifest.version)
            ? null
            : 'the installer is not newer'
        }
      }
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

/** The version of an installer for Windows. */
function versionOf(installer: Buffer): string {
  const start = installer.indexOf('VS_VERSION_INFO', 0, 'utf16le')
  if (start < 0) throw new Error('The installer has no version')
  // Its four numbers stand in pairs, the second of each pair first.
  return [52, 50, 56, 54].map(offset => installer.readUInt16LE(start + offset)).join('.')
}

const asInfo = ({ version, releaseNotes, releaseName, releaseDate }: Found): UpdateInfo => ({
  version,
  releaseNotes: Array.isArray(releaseNotes)
    ? releaseNotes.map(({ note }) => note).join(';')
    : (releaseNotes ?? undefined),
  releaseName: releaseName ?? undefined,
  releaseDate,
})
