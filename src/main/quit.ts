import { app, globalShortcut } from '@/shell'
import { lumo } from './lumo'

/** What has to happen before the client may end, however the quit began. */
export function followQuit(): void {
  let tidied = false

  app.on('before-quit', event => {
    // The add-in still needs the client. Only the window goes; links and shortcuts stay as they are.
    if (lumo.main.staysInBackground()) {
      event.preventDefault()
      lumo.main.close()
      return
    }
    lumo.willQuitApp = true
    globalShortcut.unregisterAll()
  })

  app.on('will-quit', event => {
    if (tidied) return lumo.store.flush()
    // Cookies are removed in a moment that the client would not live to see.
    event.preventDefault()
    void tidy().then(() => {
      tidied = true
      app.quit()
    })
  })
}

async function tidy(): Promise<void> {
  const patience = new Promise(done => setTimeout(done, 3000))
  const logout = lumo.main.sharedLogout().catch(error => console.error('Signing out failed:', error))
  await Promise.race([logout, patience])
}
