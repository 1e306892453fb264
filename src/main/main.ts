import { packageManifest } from '@/shared/manifest'
import { platformProfile } from '@/shared/platform'
import { app, Menu } from '@/shell'
import { createMasterStore } from '@/store/master'
import { release } from 'node:os'
import { join } from 'node:path'
import { registerIndexIPC, registerTeacherIPC } from './channels/registrar'
import { answerStoreMessages } from './channels/store'
import { readCommandLine, readSecondStart } from './command-line'
import { reportError, startCrashReports } from './crash-reports'
import { getDefaultServer } from './default-server'
import { systemKeyring } from './keyring'
import { AddinLink, createLumo, lumo } from './lumo'
import { initMenu } from './menu'
import { keepOnOwnPages } from './pages'
import { followQuit } from './quit'
import { prepareServiceRequests } from './service-requests'
import { registerShortcuts } from './shortcuts'
import { mainWindow } from './windows/main-window'

const isMac = platformProfile() === 'darwin'
const after = (milliseconds: number, step: () => unknown) => setTimeout(step, milliseconds)

const store = createMasterStore({ file: join(app.getPath('userData'), 'store.json') })
const launch = readCommandLine(process.argv, platformProfile())
createLumo({ ...launch, store, main: mainWindow })
Menu.setApplicationMenu(null)

/** The link that has started the client. It waits for the main window, whose creation clears the store's. */
let startLink = isMac ? null : readSecondStart(process.argv).deepLink

const isOnlyInstance = app.requestSingleInstanceLock()
if (isOnlyInstance) {
  preparePlatform()
  answerApplication()
} else {
  app.quit()
}

process.on('uncaughtException', error => {
  console.error('uncaughtException:', error)
  void reportError(error)
})

function preparePlatform(): void {
  if (isMac) {
    initMenu()
    const wishes = launch.addinQueue.map(({ op }) => op)
    after(3000, () => console.log('Launch messages:', wishes.join(', ')))
  }
  // Linux kernels have release 6.1 too.
  if (process.platform !== 'win32' || !release().startsWith('6.1')) return
  app.disableHardwareAcceleration()
  store.dispatch('setIsWin7', true)
}

function answerApplication(): void {
  app.on('will-finish-launching', startCrashReports)
  app.on('web-contents-created', (_event, contents) => keepOnOwnPages(contents))
  app.on('ready', onReady)
  app.on('second-instance', (_event, items) => onSecondStart(items))
  app.on('activate', () => mainWindow.show())
  app.on('open-url', (event, link) => {
    event.preventDefault()
    startLink = link
    store.dispatch('setDeepLinks', link)
    console.log('deeplinkingUrl:', link)
  })
  app.on('window-all-closed', () => {
    console.log('window-all-closed', platformProfile())
    if (!isMac) app.quit()
  })
  app.on('render-process-gone', (_event, _contents, details) => {
    console.error('Renderer process crashed:', details)
  })
  followQuit()
}

function onReady(): void {
  store.unlock(systemKeyring())
  answerStoreMessages()
  // Pages use these while they load; a message that nobody answers yet would be lost.
  registerIndexIPC()
  registerTeacherIPC()
  prepareServiceRequests()
  mainWindow.create({ from: lumo.from })
  if (startLink) store.dispatch('setDeepLinks', startLink)
  lumo.appReadyTime = Date.now()
  // All else is needed later and must not slow the first page down.
  after(200, introduceToSystem)
  after(3200, registerShortcuts)
}

function introduceToSystem(): void {
  store.dispatch('setPlatform', platformProfile())
  store.dispatch('setConnectPaint')
  if (!isMac) getDefaultServer().catch(error => console.error('Lumora Default Server:', error))
  app.setAsDefaultProtocolClient(packageManifest.protocol)
}

function onSecondStart(items: string[]): void {
  mainWindow.show()
  if (isMac) return
  const { deepLink, relaunch } = readSecondStart(items)
  store.dispatch('setDeepLinks', deepLink)
  console.log('second-instance argv:', items)
  if (!relaunch) return
  console.log('addin connect error relaunch')
  lumo.addin = AddinLink.NONE
  app.quit()
}
