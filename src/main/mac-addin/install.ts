/** Installs the add-in for PowerPoint on macOS and keeps it current. */
import { packageManifest } from '@/shared/manifest'
import { InstallStatus } from '@/shared/constants'
import { existsSync } from 'node:fs'
import { lumo } from '../lumo'
import { isRunning } from '../platform/processes'
import { sayHello } from './hello'
import { joinShow } from './inbound'
import { openLink, sentXintiao } from './link'
import { addinFile, hasDelivery } from './places'
import { powerPointScript } from './power-point-script'
import { toWindows } from './to-windows'

/** Renews the add-in once for each version of the client, or has the teacher asked whether to install it. */
export async function checkAddin(): Promise<void> {
  const { installStatus = InstallStatus.UNINSTALL, installHistory = [] } = lumo.store.state.addin
  const isUndecided = installStatus === InstallStatus.UNINSTALL
  if (!existsSync(addinFile())) {
    // Without the files the installation would fail, and the teacher be asked at every start.
    if (isUndecided && hasDelivery()) toWindows({ op: 'install' })
    return
  }
  const { version } = packageManifest
  const isCurrent = installHistory.includes(version)
  if (!isCurrent || isUndecided) await renewAddin(isCurrent ? undefined : [...installHistory, version])
  if (lumo.from !== 'macAddin') setTimeout(() => void checkPowerPonitLanuch(), 1000)
}

async function renewAddin(installHistory: string[] | undefined): Promise<void> {
  if (!hasDelivery()) return console.log('The add-in is not part of this client, so it is not renewed.')
  try {
    await powerPointScript.overrideInstall()
    if (installHistory) lumo.store.dispatch('setAddin', { installHistory })
  } catch (error) {
    console.error('overrideInstall:', (error as Error).message)
  }
}

/** The teacher wants the add-in. */
export async function install(): Promise<void> {
  const version = await powerPointScript.getPowerPointVersion()
  const [major = ''] = version.split('.')
  if (version === '-1') return refuse({ op: 'version', version: -1 })
  if (major && major !== '16') return refuse({ op: 'version', version: major })
  if (!hasDelivery()) {
    console.error('The add-in is not part of this client, so it cannot be installed.')
    return refuse({ op: 'installfailed' })
  }
  try {
    await powerPointScript.installAddin()
  } catch (error) {
    console.error('EXIT CODE:', (error as { code?: number }).code, (error as Error).message)
    refuse({ op: 'installfailed' })
  }
}

/** The settings page has taken the add-in for installed. */
function refuse(reason: Parameters<typeof toWindows>[0]): void {
  lumo.store.dispatch('setAddin', { installStatus: InstallStatus.UNINSTALL })
  toWindows(reason)
}

/** A PowerPoint that runs already does not know of this client yet. */
async function checkPowerPonitLanuch(): Promise<void> {
  try {
    if (!(await isRunning('Microsoft PowerPoint'))) return
    sayHello()
    openLink()
    toWindows({ op: 'hello' })
    sentXintiao(true)
    await joinShow()
  } catch (error) {
    console.error('checkPowerPonitLanuch:', error)
  }
}
