import { Emitter, preventable } from '@/shell/chromium/events'
import type { Computer } from './computer'

/** How the program ended, for whoever plays the computer. */
export interface Ending {
  /** "killed": the system has ended it, without asking. */
  how: 'quit' | 'exit' | 'killed'
  exitCode: number
  /** The command line with which it starts itself again. */
  relaunch?: { args?: string[]; execPath?: string }
}

export interface AppOptions {
  /** Holds the program's data; without one it can't write any. */
  folder?: string
  /** The folder in which the program is installed. Without one it runs from its source. */
  appPath?: string
  onEnd?: (ending: Ending) => void
}

export class PlayedApp extends Emitter {
  readonly name = 'Lumora'
  readonly commandLine = new Switches()
  private computer!: Computer
  private state: 'runs' | 'quitting' | 'ended' = 'runs'
  private isStarted = false
  private readonly onReady: (() => void)[] = []
  private next?: Ending['relaunch']
  private readonly paths = new Map<string, string>()

  constructor(private readonly options: AppOptions) {
    super()
  }

  get isPackaged(): boolean {
    return this.options.appPath !== undefined
  }

  belongTo(computer: Computer): void {
    this.computer = computer
  }

  /** Call it when the main process's code has run. */
  start(): void {
    this.emit('will-finish-launching')
    this.isStarted = true
    this.emit('ready', {}, {})
    for (const tell of this.onReady.splice(0)) tell()
  }

  isReady(): boolean {
    return this.isStarted
  }

  whenReady(): Promise<void> {
    return new Promise(ready => (this.isStarted ? ready() : this.onReady.push(ready)))
  }

  // ── The end

  /** Closes all windows, even if one of them refuses and so calls it off. A second call meanwhile does nothing. */
  quit(): void {
    if (this.state !== 'runs') return
    const event = preventable()
    this.emit('before-quit', event)
    if (event.defaultPrevented) return
    this.state = 'quitting'
    const windows = [...this.computer.windows]
    if (windows.length === 0) return this.finishQuit()
    if (this.computer.system === 'darwin') windows.reverse()
    for (const win of windows) if (!win.isDestroyed()) win.close()
  }

  onCloseRefused(): void {
    if (this.state === 'quitting') this.state = 'runs'
  }

  /** Without a listener the program ends with its last window, on macOS too. */
  onAllClosed(): void {
    if (this.state === 'quitting') this.finishQuit()
    else if (this.state === 'runs' && !this.emit('window-all-closed')) this.quit()
  }

  private finishQuit(): void {
    const event = preventable()
    this.emit('will-quit', event)
    if (!event.defaultPrevented) return this.end('quit')
    // Electron runs the listeners' microtasks before it notices the refusal, and ignores a quit from them.
    queueMicrotask(() => process.nextTick(() => this.onCloseRefused()))
  }

  exit(exitCode = 0): void {
    if (this.state !== 'ended') this.end('exit', exitCode)
  }

  private end(how: 'quit' | 'exit', exitCode = 0): void {
    this.state = 'ended'
    for (const win of [...this.computer.windows]) win.destroy()
    this.emit('quit', {}, exitCode)
    this.options.onEnd?.({ how, exitCode, relaunch: this.next })
  }

  /** At once, without any event. */
  kill(): void {
    if (this.state === 'ended') return
    this.state = 'ended'
    for (const { webContents } of this.computer.windows) webContents.endPage()
    this.options.onEnd?.({ how: 'killed', exitCode: 1 })
  }

  hasEnded(): boolean {
    return this.state === 'ended'
  }

  relaunch(options: Ending['relaunch'] = {}): void {
    this.next = options
  }

  // ── About the program

  getAppPath(): string {
    return this.options.appPath ?? process.cwd()
  }

  getPath(name: string): string {
    const { folder = '/nowhere' } = this.options
    return this.paths.get(name) ?? (name === 'userData' ? folder : `${folder}/${name}`)
  }

  setPath(name: string, path: string): void {
    this.paths.set(name, path)
  }

  getName = () => this.name
  getLocale = () => 'zh-CN'
  getAppMetrics = () => []
  requestSingleInstanceLock = () => true
  setAsDefaultProtocolClient = () => true
  disableHardwareAcceleration = () => {}
}

class Switches {
  private readonly values = new Map<string, string>()
  appendSwitch = (name: string, value = '') => void this.values.set(name, value)
  removeSwitch = (name: string) => void this.values.delete(name)
  hasSwitch = (name: string) => this.values.has(name)
  getSwitchValue = (name: string) => this.values.get(name) ?? ''
}
