import type { App } from 'electron'
import { mkdirSync } from 'node:fs'

const userFolders = {
  documents: 'XDG_DOCUMENTS_DIR',
  desktop: 'XDG_DESKTOP_DIR',
  downloads: 'XDG_DOWNLOAD_DIR',
} as const

/**
 * `npm start` and the tests start the client with an IPC channel (scripts/launch.ts). This makes Electron
 * cooperate with them as the Chromium shell does. An installed client has no such channel.
 */
export function connectToLauncher(app: App): void {
  if (!process.send) return

  // `--profile` moves these folders, and with them the logs.
  for (const [name, variable] of Object.entries(userFolders)) {
    const folder = process.env[variable]
    if (!folder) continue
    mkdirSync(folder, { recursive: true })
    app.setPath(name, folder)
  }

  // The launcher starts the next process itself. Otherwise it would see the client exit and stop the service.
  app.relaunch = ({ execPath = process.execPath, args = process.argv.slice(1) } = {}) => {
    if (process.connected) process.send?.({ relaunch: [execPath, ...args] })
  }

  // Windows has no SIGTERM, so the launcher asks for a clean quit by closing the channel.
  process.on('disconnect', () => {
    app.quit()
    setTimeout(() => app.exit(1), 5000)
  })
}
