import { UpdaterStatus } from '@/shared/constants'
import { packageManifest } from '@/shared/manifest'
import { needsUpdate } from '@/shared/needs-update'
import { platformProfile } from '@/shared/platform'
import { app } from '@/shell'
import { join } from 'node:path'
import { downloadText } from '../download'
import { relaunchAfterQuit } from '../relaunch'
import { feedAddress, readRelease, type Release } from './feed'
import type { FullUpdates, Report } from './full-updates'
import { resourcesFolder } from './installed-client'
import { switchProgram } from './program-folder'
import { fetchProgram } from './program-package'

/** A package of this feed holds the program's folder, which takes the old one's place as the client ends. */
export function ownUpdates(report: Report): FullUpdates {
  const feed = new URL('latest-linux.yml', feedAddress(platformProfile(), process.arch)).href
  let offered: Release | undefined
  /** Belongs to the download that has been unpacked. The teacher may still cancel it. */
  let unpacked: AbortSignal | undefined
  app.on('quit', () => {
    try {
      if (unpacked && !unpacked.aborted) switchProgram(resourcesFolder())
    } catch (error) {
      console.error('The new version is not installed:', error)
    }
  })

  return {
    async check() {
      report({ status: UpdaterStatus.CHECKING })
      const found = readRelease(await downloadText(feed), feed)
      const isOffer = needsUpdate(found.version, packageManifest.version)
      // An earlier check may return later, with an outdated result.
      if (isOffer) offered = found
      report({ status: isOffer ? UpdaterStatus.AVAILABLE : UpdaterStatus.NOAVAILABLE, info: found })
    },

    async download(signal) {
      if (!offered) throw new Error('there is no newer version')
      const release = offered
      const file = join(app.getPath('userData'), 'update.zip')
      unpacked = undefined
      await fetchProgram(release.url, { file, signal, report, sha512: release.sha512 })
      unpacked = signal
      report({ status: UpdaterStatus.DOWNLOADED, info: release })
    },

    install() {
      relaunchAfterQuit()
      app.quit()
    },
  }
}
