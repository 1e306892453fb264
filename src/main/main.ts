import { deployment } from '@/shared/deployment'
import { packageManifest } from '@/shared/manifest'
import { isMac, platformProfile } from '@/shared/platform'
import { app, Menu } from '@/shell'
import { createMasterStore } from '@/store/master'
import { release } from 'node:os'
import { join } from 'node:path'
import { initNamedPipeServer } from './addin/router'
import { lazyRegisterModule, registerIndexIPC, registerTeacherIPC } from './channels/registrar'
import { answerStoreMessages } from './channels/store'
import { refuseOpeningSwitches } from './chromium-switches'
import { readCommandLine, readSecondStart } from './command-line'
import { signOutIfShared } from './cookies'
import { reportError, startCrashReports } from './crash-reports'
import { getDefaultServer } from './default-server'
import { deviceFlags } from './devices/device-modules'
import { systemKeyring } from './keyring'
import { startMacAddinBridge } from './mac-addin/mac-addin-bridge'
import { AddinLink, createLumo, lumo } from './lumo'
import { takeMeetingKey } from './meeting-key'
import { initMenu } from './menu'
import { limitPermissions } from './page-permissions'
import { keepOnOwnPages, serveOwnPages } from './pages'
import { handleQuit } from './quit'
import { prepareServiceRequests } from './service-requests'
import { registerShortcuts } from './shortcuts'
import { directorLessonWindow, directorWindow } from './windows/director-windows'
import { mainWindow } from './windows/main-window'
import { followsCrash, recoverFromBrowserCrash } from './windows/page-crash'
import { webLessonWindow } from './windows/web-lesson-window'

takeMeetingKey()
refuseOpeningSwitches()

const after = (milliseconds: number, step: () => unknown) => setTimeout(step, milliseconds)

const store = createMasterStore({ file: join(app.getPath('userData'), 'store.json') })
const launch = readCommandLine(process.argv, platformProfile())
createLumo({ ...launch, store, main: mainWindow })
Menu.setApplicationMenu(null)

/** The deep link that started the client. Stored after the main window is created, which resets the store. */
let startLink = isMac() ? null : readSecondStart(process.argv).deepLink

const isOnlyInstance = app.requestSingleInstanceLock()
if (isOnlyInstance) {
  serveOwnPages()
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
  // A client that was killed has left its add-in link and window handle in the state file.
  store.dispatch('resetAddin')
  store.dispatch('setHandle', null)
  const { variant, featureFlags } = deployment
  const flags = { blackBoard: variant === 'board', prepackaged: variant === 'prepackaged' }
  store.dispatch('setFeatureFlags', { ...featureFlags, ...deviceFlags(), ...flags })
  if (isMac()) {
    const ops = launch.addinQueue.map(({ op }) => op)
    after(3000, () => console.log('Launch messages:', ops.join(', ')))
  } else if (lumo.from === 'addin') {
    initNamedPipeServer()
  } else {
    after(300, initNamedPipeServer)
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
  app.on('second-instance', (_event, items) => void onSecondStart(items))
  app.on('activate', () => void endHiddenSession().then(showFrontWindow))
  app.on('open-url', (event, link) => {
    event.preventDefault()
    startLink = link
    console.log('deeplinkingUrl:', link)
    void endHiddenSession().then(() => {
      store.dispatch('setDeepLinks', link)
      // It may be hidden or minimised, and the link opens a lesson in it.
      if (lumo.appShowTime) mainWindow.show()
    })
  })
  app.on('window-all-closed', () => {
    console.log('window-all-closed', platformProfile())
    if (!isMac()) app.quit()
  })
  app.on('render-process-gone', (_event, _contents, details) => {
    console.error('Renderer process crashed:', details)
    if (lumo.addiohook) lumo.systemEventHook?.unloadHook()
  })
  app.on('child-process-gone', (_event, { name }) => name === 'Chromium' && recoverFromBrowserCrash())
  handleQuit()
}

/** An older lesson and the director take the main window's place while they are open. */
function showFrontWindow(): void {
  const front = [webLessonWindow, directorLessonWindow, directorWindow].find(({ win }) => win)
  if (front) front.show()
  else mainWindow.show()
}

function onReady(): void {
  // Electron loads a menu of its own until then.
  if (isMac()) initMenu()
  store.unlock(systemKeyring())
  answerStoreMessages()
  // Pages use these while they load; a message without a handler would be lost.
  registerIndexIPC()
  registerTeacherIPC()
  lazyRegisterModule()
  prepareServiceRequests()
  limitPermissions()
  mainWindow.create({ from: lumo.from, prepared: endLastSession() })
  if (startLink) store.dispatch('setDeepLinks', startLink)
  lumo.appReadyTime = Date.now()
  // All else is needed later and must not slow the first page down.
  after(200, registerWithSystem)
  after(3200, registerShortcuts)
}

/**
 * A shutdown or a crash ends the client without "will-quit", which signs out on a shared computer. Only a
 * client that restarts itself in front of the teacher keeps the session: a lesson may be running.
 */
async function endLastSession(): Promise<void> {
  if (followsCrash()) return
  await signOutIfShared().catch(error => console.error('Signing out failed:', error))
}

/** The client stays for the add-in when it is closed. Then another teacher may be the one who opens it again. */
async function endHiddenSession(): Promise<void> {
  if (mainWindow.isIntray) await mainWindow.endSharedSession()
}

function registerWithSystem(): void {
  store.dispatch('setPlatform', platformProfile())
  store.dispatch('setConnectPaint')
  if (isMac()) startMacAddinBridge()
  else getDefaultServer().catch(error => console.error('Lumora Default Server:', error))
  // Run from its source, the client would take the links away from the installed one.
  if (app.isPackaged) for (const scheme of packageManifest.schemes) app.setAsDefaultProtocolClient(scheme)
}

async function onSecondStart(items: string[]): Promise<void> {
  await endHiddenSession()
  mainWindow.show()
  if (isMac()) return
  const { deepLink, relaunch } = readSecondStart(items)
  store.dispatch('setDeepLinks', deepLink)
  console.log('second-instance argv:', items)
  if (!relaunch) return
  console.log('addin connect error relaunch')
  lumo.addin = AddinLink.NONE
  app.quit()
}
