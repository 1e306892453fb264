import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import {
  createElectron,
  type Ending,
  type PageHost,
  type PlayedElectron,
  type PlayedWindow,
} from '../electron'
import type { Frame } from '../page/frames'
import { PlayedPage } from '../page/page'
import { loadProgram } from '../programs/programs'
import type { Chance } from './chance'
import type { Clock } from './clock'
import { createDatabases } from './database'
import { Devices } from './devices'
import type { Disk } from './disk'
import { convertFile, startFfmpeg } from './ffmpeg'
import { httpModule } from './http'
import { installedVersion, installProgram } from './installation'
import { Line } from './line'
import { macModules } from './mac'
import { fetchOver, networkOf } from './network'
import { childProcess, nodeGlobals, nodeNames } from './node'
import { Pens } from './pens'
import { netModule } from './pipes'
import { PowerPoint } from './power-point'
import type { School } from './school'
import { Timers, Wakefulness } from './timers'

export interface ComputerOptions {
  name: string
  system: 'win32' | 'darwin'
  clock: Clock
  chance: Chance
  school: School
  folder: string
  console: Console
}

/** A page that isn't the client's reaches none of its channels. */
const outside = { windowId: 0, preferences: {}, send() {}, invoke: () => new Promise<never>(() => {}) }

/** A computer with the client. Its disk, the browser's storage and the cookies stay when the program ends. */
export class Computer {
  readonly line: Line
  readonly storage = new Map<string, string>()
  readonly devices: Devices
  readonly disk: Disk = { isFull: false }
  readonly pens: Pens
  /** The programs that push films for the client, and end with it. */
  private readonly pushes = new Set<ReturnType<typeof startFfmpeg>>()
  /** Those that convert its films also outlast it. */
  private readonly conversions = new Set<ReturnType<typeof convertFile>>()
  private readonly indexedDB = createDatabases()
  private readonly wakefulness = new Wakefulness()
  lastSleep?: { from: number; until: number }
  private pages: PlayedPage[] = []
  private readonly windowNames = new Map<number, string>()
  private readonly sessionStorages = new Map<number, Map<string, string>>()
  /** What listens for other programs of this computer, by address. */
  private readonly servers: Parameters<typeof netModule>[1] = new Map()
  private node?: ReturnType<Computer['nodeFor']>
  /** Of the client that runs, or ran last. */
  electron!: PlayedElectron
  startedAt = 0
  /** How it has ended each time, and what the main window showed until then. */
  readonly endings: (Ending & { at: number; address?: string; isWanted: boolean })[] = []
  /** Its user has closed the client, so it may end until then. */
  mayEndUntil = -Infinity
  powerPoint?: PowerPoint
  /** The path of the file that the user picks in the next dialog. */
  chosenFile?: string

  constructor(readonly options: ComputerOptions) {
    this.line = new Line(options.clock, options.chance.branch(), options.school, options.name)
    this.devices = new Devices(options.clock)
    this.pens = new Pens(options.clock)
    installProgram(this.program)
  }

  private get program(): string {
    return join(this.options.folder, 'resources/app')
  }

  /** Of the installed client. Undefined if its files are not of one version. */
  get version(): string | undefined {
    return installedVersion(this.program)
  }

  get name(): string {
    return this.options.name
  }

  get isAsleep(): boolean {
    return this.line.isAsleep
  }

  get isRunning(): boolean {
    return this.electron?.app.hasEnded() === false
  }

  get mainWindow(): PlayedWindow | undefined {
    const windows = this.isRunning ? this.electron.shell.BrowserWindow.getAllWindows() : []
    return windows.find(({ id }) => id === 1) as unknown as PlayedWindow | undefined
  }

  /** The client runs in the background: its main window looks closed. */
  get isHidden(): boolean {
    const { mainWindow } = this
    return mainWindow !== undefined && !mainWindow.isVisible() && !mainWindow.isMinimized()
  }

  /** The page of the main window, if it has one. */
  get page(): PlayedPage | undefined {
    return this.openPages.find(({ windowId }) => windowId === 1)
  }

  /** Another window that can be seen. Its name is the route with which it was opened, or else the page's. */
  windowIn(name: string) {
    return this.electron.shell.BrowserWindow.getAllWindows().find(
      win => this.windowNames.get(win.id) === name && win.isVisible() && win.getBounds().width > 1,
    )
  }

  /** In such a window, or in a frame of the main window. */
  pageIn(name: string): PlayedPage | undefined {
    const win = this.windowIn(name)
    if (!win) return this.page?.frames.find(name)
    return this.openPages.find(({ windowId }) => windowId === win.id)
  }

  get openPages(): PlayedPage[] {
    return (this.pages = this.pages.filter(page => !page.hasEnded))
  }

  /** What any program of this computer gets from Node. */
  nodeFor(modules: Record<string, unknown> = {}, globals: Record<string, unknown> = {}) {
    const { clock, chance, console } = this.options
    const net = netModule(clock, this.servers)
    modules['node:net'] = net.module
    modules['node:http'] = httpModule(net.module)
    const { wakefulness, disk } = this
    const node = nodeGlobals({ clock, chance: chance.branch(), console, wakefulness, disk, modules, globals })
    const end = () => {
      node.timers.end()
      net.end()
    }
    return { ...node, end }
  }

  /** Starts the client, unless it runs. */
  async start(args: string[] = []): Promise<void> {
    if (this.isRunning) return
    const { clock, system, folder } = this.options
    this.startedAt = clock.now()
    const own = {
      ...{
        argv: ['lumora', ...args],
        env: { HOME: folder, LUMORA_PLATFORM: system, LUMORA_VERSION: this.version },
      },
      ...{ stdout: new PassThrough(), stderr: new PassThrough(), on() {}, once() {} },
    }
    const process: object = Object.create(globalThis.process, Object.getOwnPropertyDescriptors(own))
    const mac = system === 'darwin' ? await macModules(this) : {}
    const modules: Record<string, unknown> = {
      ...mac,
      'node:child_process': { ...childProcess, spawn: this.spawn, ...mac['node:child_process'] },
      // Only the pens' module is loaded in this way.
      'node:module': { createRequire: () => () => this.pens.sdk },
    }
    const node = (this.node = this.nodeFor(modules, { process }))
    const { setTimeout, setImmediate, clearTimeout } = node.globals as typeof globalThis
    const cookies = this.electron ? await this.electron.cookies.get({}) : []
    this.electron = createElectron({
      ...{ system, folder, appPath: this.program, displays: this.electron?.getDisplays() },
      clock: { now: clock.now, setTimeout, setImmediate, clearTimeout: clearTimeout as never },
      fetch: fetchOver(networkOf(this.line, () => this.electron.cookies)),
      openPage: host => this.openPage(host),
      onEnd: ending => this.onEnd(ending),
      chooseFiles: () => {
        const { chosenFile } = this
        this.chosenFile = undefined
        return chosenFile ? [chosenFile] : []
      },
      openPath: path => void this.openPowerPoint().then(program => program.openFile(path)),
    })
    for (const cookie of cookies)
      await this.electron.cookies.set({ ...cookie, url: `https://${cookie.domain}` })
    modules['@/shell'] = this.electron.shell
    await loadProgram('main', nodeNames)(node.globals)
    this.electron.app.start()
  }

  private readonly spawn = (program: string, args: string[], { stdio }: { stdio: unknown[] }) => {
    if (program !== 'ffmpeg') return childProcess.spawn()
    const { clock, school, console } = this.options
    const timers = new Timers(clock, error => console.error('Uncaught:', error), this.wakefulness)
    if (args.includes('mp4')) {
      const conversion = convertFile(args, timers, this.disk)
      this.conversions.add(conversion)
      return conversion.once('close', () => this.conversions.delete(conversion))
    }
    const push = startFfmpeg(args, stdio, { clock, school, timers, line: this.line })
    this.pushes.add(push)
    return push.once('close', () => this.pushes.delete(push))
  }

  private createPage(host: PageHost, frame?: Frame): PlayedPage {
    const { clock, chance, console } = this.options
    const { storage, indexedDB, wakefulness, devices } = this
    const sessionStorage = this.sessionStorages.get(host.windowId) ?? new Map<string, string>()
    this.sessionStorages.set(host.windowId, sessionStorage)
    return new PlayedPage(host, {
      ...{ clock, chance: chance.branch(), console, indexedDB, wakefulness, devices },
      ...{ storage, sessionStorage },
      network: networkOf(this.line, () => this.electron.cookies),
      openFrame: (url, frame) => this.createPage({ ...outside, url }, frame),
      frame,
    })
  }

  private openPage(host: PageHost): PlayedPage {
    const page = this.createPage(host)
    const before = this.pages.findLast(({ windowId }) => windowId === host.windowId)
    page.addresses.push(...(before?.addresses ?? []))
    this.pages.push(page)
    const [, folder, route] = /([\w-]+)\/index\.html(?:#\/?([\w-]+))?/.exec(host.url) ?? []
    if (!this.windowNames.has(host.windowId)) this.windowNames.set(host.windowId, (route ?? folder)!)
    return page
  }

  private onEnd(ending: Ending): void {
    const { relaunch } = ending
    const at = this.options.clock.now()
    const page = this.pages.find(({ windowId, endedAt }) => windowId === 1 && endedAt === at)
    this.endings.push({ ...ending, at, address: page?.url, isWanted: at < this.mayEndUntil })
    this.node?.end()
    this.pens.end()
    for (const push of this.pushes) push.stdin.end()
    this.windowNames.clear()
    this.sessionStorages.clear()
    for (const page of this.openPages) page.end()
    if (relaunch) this.options.clock.after(1000, () => void this.start(relaunch.args))
  }

  /** All that the client has written on the disk and in the browser's storage. */
  readMemory(): string {
    const files = readdirSync(this.options.folder, { recursive: true, encoding: 'utf8' })
    const records = files.filter(file => file.endsWith('.json'))
    const texts = records.map(file => readFileSync(join(this.options.folder, file), 'utf8'))
    return [...this.storage.values(), ...texts].join('\n')
  }

  /** Opens PowerPoint, which has the add-in. */
  async openPowerPoint(): Promise<PowerPoint> {
    return (this.powerPoint ??= await PowerPoint.open(this))
  }

  /** The user starts the client, which comes back if it runs in the background. */
  async openClient(): Promise<void> {
    if (this.isRunning) this.electron.secondStart(['lumora'])
    else await this.start()
  }

  /** The user closes its main window, and waits for it to end. */
  async closeClient(): Promise<void> {
    const { clock } = this.options
    this.mayEndUntil = clock.now() + 8000
    this.mainWindow!.close()
    await clock.pass(8000)
  }

  // ── Mishaps

  /** The main window's page crashes. */
  crashPage(): void {
    this.mainWindow?.webContents.forcefullyCrashRenderer()
  }

  /** The client's process is ended, without being asked. */
  kill(): void {
    this.electron?.app.kill()
  }

  /** All programs end, and nobody is told. */
  cutPower(): void {
    this.line.breakSockets()
    for (const program of [...this.pushes, ...this.conversions]) program.kill()
    this.kill()
    this.powerPoint?.end()
    this.powerPoint = undefined
  }

  /** Nothing happens on it until `wake`, and nothing reaches it. */
  sleep(): void {
    this.lastSleep = { from: this.options.clock.now(), until: Infinity }
    this.electron.sleep()
    this.options.clock.after(20, () => {
      this.wakefulness.sleep()
      this.line.isAsleep = true
    })
  }

  wake(): void {
    if (!this.line.isAsleep) return
    this.line.isAsleep = false
    this.line.since = this.lastSleep!.until = this.options.clock.now()
    this.wakefulness.wake()
    this.electron.resume()
  }
}
