/** Electron's modules for the operating system. Menus, crash reports and the power save blocker have no effect here. */
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'

export const Menu = {
  setApplicationMenu() {},
  buildFromTemplate: () => null,
}

/** Emits nothing but "resume", on SIGUSR2: so tests play the end of the computer's sleep. */
export const powerMonitor = new EventEmitter()
process.on('SIGUSR2', () => powerMonitor.emit('resume'))

/** Imitates computers on which Electron lists no screens, or lists them without their displays' ids. */
export const screenCapture = () => process.env['LUMORA_SCREEN_CAPTURE'] as 'refused' | 'unnamed' | undefined

export const powerSaveBlocker = {
  start: () => 0,
  stop() {},
}

export const crashReporter = { start() {} }

/** Linux has no system permission for camera and microphone. */
export const systemPreferences = {
  getMediaAccessStatus: (type: string) =>
    type === 'screen' && screenCapture() === 'refused' ? 'denied' : 'granted',
  askForMediaAccess: async () => true,
}

function open(target: string): Promise<void> {
  return new Promise((opened, failed) => {
    const child = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' })
    child.once('error', failed)
    child.once('spawn', () => opened(child.unref()))
  })
}

export const shell = {
  openExternal: open,
  /** Resolves with an error message, or an empty string on success. */
  openPath: (path: string) => open(path).then(() => '', String),
}
