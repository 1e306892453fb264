/**
 * Electron modules that have no effect on Linux. They record their calls, so that the client's code runs and
 * tests can read the result.
 */
import type { CrashReporterStartOptions, Menu as ElectronMenu, MenuItemConstructorOptions } from 'electron'
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { dirname } from 'node:path'

export class Menu {
  private static current: Menu | null = null
  static setApplicationMenu = (menu: Menu | null) => void (Menu.current = menu)
  static getApplicationMenu = () => Menu.current
  static buildFromTemplate = (items: MenuItemConstructorOptions[]) =>
    new Menu(items) as unknown as ElectronMenu
  constructor(readonly items: MenuItemConstructorOptions[] = []) {}
}

/** Emits nothing but "resume", on SIGUSR2: so tests play the end of the computer's sleep. */
export const powerMonitor = new EventEmitter()
process.on('SIGUSR2', () => powerMonitor.emit('resume'))

/** Imitates computers on which Electron lists no screens, or lists them without their displays' ids. */
export const screenCapture = () => process.env['LUMORA_SCREEN_CAPTURE'] as 'refused' | 'unnamed' | undefined

/** The display can still sleep. */
export const powerSaveBlocker = {
  active: new Set<number>(),
  lastId: 0,
  start(): number {
    this.active.add(++this.lastId)
    return this.lastId
  },
  stop(id: number): void {
    this.active.delete(id)
  },
}

export const crashReporter = {
  options: undefined as CrashReporterStartOptions | undefined,
  start(options: CrashReporterStartOptions) {
    this.options = options
  },
}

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
  showItemInFolder: (path: string) => void open(dirname(path)).catch(console.error),
}
