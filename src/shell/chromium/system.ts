/** Electron's modules for the operating system. Menus, crash reports and the power save blocker have no effect here. */
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { runtime } from './runtime'

export const Menu = {
  setApplicationMenu() {},
  buildFromTemplate: () => null,
}

let idleTime = 0
let idleTimer: NodeJS.Timeout | undefined
async function askIdleTime(): Promise<void> {
  const { desktop } = runtime()
  idleTime = desktop ? await desktop.idleTime().catch(() => 0) : 0
}

/** Emits nothing but "resume", on SIGUSR2: so tests play the end of the computer's sleep. */
export const powerMonitor = Object.assign(new EventEmitter(), {
  /** Electron answers at once; here the X server has to be asked ahead, from the first call on. */
  getSystemIdleTime(): number {
    idleTimer ??= setInterval(() => void askIdleTime(), 1000).unref()
    return idleTime
  },
})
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
