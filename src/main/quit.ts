import { isMac } from '@/shared/platform'
import { app, globalShortcut } from '@/shell'
import { closeNamedPipeServer } from './addin/router'
import { killAllFfmpeg, pushesStopped } from './ffmpeg'
import { lumo } from './lumo'
import { closeConnection } from './mac-addin/mac-addin-bridge'

/** Cleans up before the client exits, however the quit was started. */
export function handleQuit(): void {
  app.on('before-quit', event => {
    // The add-in still needs the client. Only the window goes; links and shortcuts stay as they are. On macOS the user
    // quits from the menu; elsewhere a quit is the system's, and has to go through.
    if (lumo.main.staysInBackground() || (isMac() && lumo.main.asksFirst())) {
      event.preventDefault()
      lumo.main.close()
      return
    }
    lumo.willQuitApp = true
    closeNamedPipeServer()
    if (isMac()) closeConnection()
    globalShortcut.unregisterAll()
    if (lumo.addiohook) lumo.systemEventHook?.clearHook()
  })

  app.on('will-quit', event => {
    if (cleanedUp) {
      killAllFfmpeg()
      return lumo.store.flush()
    }
    // Removing cookies is asynchronous, and the process would exit first.
    event.preventDefault()
    // Electron ignores a quit until it has returned from this event, microtasks included.
    void cleanUp().then(() => setImmediate(() => app.quit()))
  })
}

let cleanedUp = false

/** An update calls this before it quits: macOS doesn't restart a client that puts the quit off. */
export async function cleanUp(): Promise<void> {
  const timeout = new Promise(done => setTimeout(done, 3000))
  const logout = lumo.main.sharedLogout().catch(error => console.error('Signing out failed:', error))
  await Promise.race([Promise.all([logout, pushesStopped()]), timeout])
  cleanedUp = true
}

/** The client stays open after all, and somebody may sign in again. */
export function callOffQuit(): void {
  lumo.willQuitApp = false
  cleanedUp = false
}
