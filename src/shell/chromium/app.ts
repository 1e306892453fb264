import { isMac } from '@/shared/platform'
import type { App, ProcessMetric, RelaunchOptions } from 'electron'
import { spawn } from 'node:child_process'
import type { EventEmitter } from 'node:events'
import { mkdirSync, readFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { openWindows } from './browser-window'
import { ShellCommandLine } from './command-line'
import { Emitter, shellEvents, preventable } from './events'
import { InstanceLock, type SecondInstance } from './instance-lock'
import { programFolder, systemFolders } from './paths'
import { runtime, startRuntime } from './runtime'

type FolderName = Parameters<App['getPath']>[0]

/** Events of windows and pages that `app` re-emits. */
const forwardedEvents = [
  'browser-window-blur',
  'browser-window-created',
  'browser-window-focus',
  'certificate-error',
  'render-process-gone',
  'web-contents-created',
]

/** In seconds: a browser that ends sooner would probably do so again. */
const shortestRun = 10

class ShellApp extends Emitter implements Partial<Omit<App, keyof EventEmitter | 'commandLine'>> {
  readonly commandLine = new ShellCommandLine(process.argv.slice(2))
  /** Electron decides by the name of its executable, which is Node here. */
  readonly isPackaged = isInstalled(programFolder())
  private readonly lock = new InstanceLock()
  private readonly folders = new Map<string, string>()
  readonly name = programName()
  private acceleration = true
  private started = false
  private ready = false
  /** How the app is ending: a quit can be cancelled by a window, an exit can't. */
  private leaving: 'no' | 'quitting' | 'exiting' = 'no'
  private exitCode = 0
  private next?: RelaunchOptions
  private measured = { used: 0, time: 0 }

  constructor() {
    super()
    this.setMaxListeners(0)
    // Importing this module, as a test does, must not start a browser.
    this.on('newListener', event => event === 'ready' && this.start())
  }

  // ── Start

  private start(): void {
    if (this.started) return
    this.started = true
    for (const event of forwardedEvents) shellEvents.on(event, (...args) => this.emit(event, ...args))
    shellEvents.on('all-windows-closed', () => this.onAllClosed())
    shellEvents.on('close-prevented', () => (this.leaving = 'no'))
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit())
    if (process.connected) process.on('disconnect', () => this.onLauncherEnded())
    // Let the entry module finish first: it may still set switches and paths.
    setImmediate(() => void this.launch())
  }

  private async launch(): Promise<void> {
    if (this.leaving !== 'no') return
    this.emit('will-finish-launching')
    this.openLink(process.argv)
    const { browser } = await startRuntime({
      profile: join(this.getPath('userData'), 'browser'),
      commandLine: this.commandLine,
      acceleration: this.acceleration,
      crashDumps: this.getPath('crashDumps'),
      locale: this.getLocale(),
    }).catch(error => {
      // Such as a display that has gone with the user's session.
      console.error(`${this.name} can't start:`, error)
      return process.exit(1)
    })
    void browser.ended.then(() => this.onBrowserEnded())
    this.ready = true
    this.emit('ready', preventable(), {})
  }

  isReady(): boolean {
    return this.ready
  }

  async whenReady(): Promise<void> {
    if (!this.ready) await new Promise(ready => this.once('ready', ready))
  }

  requestSingleInstanceLock(additionalData: Record<string, unknown> = {}): boolean {
    const mine: SecondInstance = { argv: process.argv, workingDirectory: process.cwd(), additionalData }
    const folder = this.getPath('userData')
    const onSecond = (second: SecondInstance) => {
      void this.whenReady().then(() => {
        this.emit('second-instance', {}, second.argv, second.workingDirectory, second.additionalData)
        this.openLink(second.argv)
      })
    }
    try {
      return this.lock.take(folder, mine, onSecond)
    } catch (error) {
      console.error(
        `${this.name} can't start, because it can't write to ${folder}: ${(error as Error).message}`,
      )
      return process.exit(1)
    }
  }

  /** macOS delivers a deep link as an event; other systems put it on the command line. */
  private openLink(argv: string[]): void {
    const link = argv.find(item => /^[a-z]+:\/\//.test(item))
    if (link && isMac()) this.emit('open-url', preventable(), link)
  }

  hasSingleInstanceLock(): boolean {
    return this.lock.held
  }

  /** On Linux, URL schemes are registered at install time, not at run time. */
  setAsDefaultProtocolClient(): boolean {
    return false
  }

  disableHardwareAcceleration(): void {
    this.acceleration = false
  }

  // ── End

  quit(): void {
    if (this.leaving !== 'no') return
    const event = preventable()
    this.emit('before-quit', event)
    if (event.defaultPrevented) return
    this.leaving = 'quitting'
    if (openWindows.size === 0) return this.finishQuit()
    for (const win of openWindows) win.close()
  }

  exit(code = 0): void {
    this.exitCode = code
    this.leaving = 'exiting'
    for (const win of openWindows) win.destroy()
    void this.leave()
  }

  relaunch(options: RelaunchOptions = {}): void {
    this.next = options
  }

  private onAllClosed(): void {
    if (this.leaving === 'quitting') this.finishQuit()
    else if (this.leaving === 'no' && !this.emit('window-all-closed')) this.quit()
  }

  private finishQuit(): void {
    const event = preventable()
    this.emit('will-quit', event)
    if (!event.defaultPrevented) return void this.leave()
    // Electron runs the listeners' microtasks before it notices the refusal, and ignores a quit from them.
    queueMicrotask(() => process.nextTick(() => this.leaving === 'quitting' && (this.leaving = 'no')))
  }

  private async leave(): Promise<void> {
    this.leaving = 'exiting'
    this.emit('quit', {}, this.exitCode)
    await Promise.all([this.lock.told, this.ready && runtime().browser.close()])
    this.lock.release()
    if (this.next) await startAgain(this.next)
    process.exit(this.exitCode)
  }

  /** No user can repeat this quit, so it must succeed even if a window refuses to close or only hides. */
  private onLauncherEnded(): void {
    this.quit()
    setTimeout(() => this.exit(1), 5000)
  }

  /**
   * Without the browser there are no windows and no way to open one. A listener ends the program or starts it again. It
   * isn't asked soon after the start, because that could go on for ever.
   */
  private onBrowserEnded(): void {
    if (this.leaving === 'exiting') return
    console.error('Chromium has ended unexpectedly')
    const details = { type: 'Unknown', name: 'Chromium', reason: 'crashed', exitCode: 1 }
    const mayStartAgain = this.leaving === 'no' && process.uptime() > shortestRun
    if (!mayStartAgain || !this.emit('child-process-gone', {}, details)) this.exit(1)
  }

  // ── About the program

  getAppPath(): string {
    return programFolder()
  }

  getName(): string {
    return this.name
  }

  /** Of the main process only: the browser tells its own figures asynchronously. */
  getAppMetrics(): ProcessMetric[] {
    const { user, system } = process.cpuUsage()
    const now = { used: (user + system) / 1000, time: performance.now() }
    const share = (now.used - this.measured.used) / (now.time - this.measured.time) / availableParallelism()
    this.measured = now
    return [
      {
        pid: process.pid,
        type: 'Browser',
        creationTime: performance.timeOrigin,
        cpu: { percentCPUUsage: 100 * share, idleWakeupsPerSecond: 0 },
        memory: {
          workingSetSize: process.memoryUsage.rss() / 1024,
          peakWorkingSetSize: process.resourceUsage().maxRSS,
        },
      },
    ]
  }

  getLocale(): string {
    const language =
      this.commandLine.getSwitchValue('lang') || process.env['LC_ALL'] || process.env['LANG'] || ''
    const [code] = language.split('.')
    return !code || code === 'C' || code === 'POSIX' ? 'en-US' : code.replace('_', '-')
  }

  getPath(name: FolderName): string {
    const chosen = this.folders.get(name)
    if (chosen) return chosen
    if (name === 'userData' || name === 'sessionData') {
      return this.commandLine.getSwitchValue('user-data-dir') || join(this.getPath('appData'), this.name)
    }
    if (name === 'logs') return join(this.getPath('userData'), 'logs')
    if (name === 'crashDumps') return join(this.getPath('userData'), 'Crashpad')
    if (name === 'exe') return process.execPath
    const folder = systemFolders[name]?.()
    if (!folder) throw new Error(`Failed to get '${name}' path`)
    return folder
  }

  setPath(name: string, path: string): void {
    mkdirSync(path, { recursive: true })
    this.folders.set(name, path)
  }
}

/** With an IPC channel, the launcher starts the next process itself, so that it can stop that one too. */
async function startAgain({ execPath, args = process.argv.slice(1) }: RelaunchOptions): Promise<void> {
  const command = execPath ? [execPath, ...args] : [process.execPath, ...process.execArgv, ...args]
  if (process.send) {
    await new Promise(sent => process.send?.({ relaunch: command }, sent))
    return
  }
  const [file = '', ...rest] = command
  spawn(file, rest, { detached: true, stdio: 'inherit' }).unref()
}

/** An installed program lies in a folder named as Electron names it. */
const isInstalled = (folder: string): boolean => basename(dirname(folder)) === 'resources'

function programName(): string {
  try {
    const manifest = readFileSync(join(programFolder(), 'package.json'), 'utf8')
    const { name = 'Electron', productName = name } = JSON.parse(manifest) as Record<string, string>
    return productName
  } catch {
    return 'Electron'
  }
}

export const app = new ShellApp()
