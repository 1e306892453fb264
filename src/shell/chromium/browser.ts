import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { AlphaApp } from './alpha-app'
import type { ShellCommandLine } from './command-line'
import type { Desktop } from './desktop'
import { isWayland } from './desktop-portal'
import { DevToolsConnection, type DevToolsSession } from './devtools'
import { blankPage, pageOrigin } from './page-server'
import { applyPermissions } from './permissions'

export interface BrowserOptions {
  /** Chromium's own folder below the client's user data. */
  profile: string
  commandLine: ShellCommandLine
  desktop?: Desktop
  serverPort: number
  acceleration: boolean
  /** Folder for the dumps of processes that crash. */
  crashDumps: string
  /** For outside pages. */
  locale: string
}

/** A window that the browser has opened and that waits for its page to be prepared. */
export interface OpenedPage {
  session: DevToolsSession
  targetId: string
  /** The id of its X window, once that is usable. */
  wid?: Promise<number>
  /** What a window that asked for transparency got. Without a display it makes no difference. */
  transparency?: 'alpha' | 'unavailable'
}

export interface WindowRequest {
  transparent: boolean
  /** The address to open with. Only called for windows that can start on any address. */
  address(): string | undefined
}

/**
 * The one Chromium behind all windows. It keeps a hidden page; every window is a pop-up of that
 * page, which takes a tenth of a second, comes without tabs and address bar, and keeps the browser alive
 * while no window is open. Transparent windows are the exception: they come from `AlphaApp`.
 */
export class Browser {
  readonly devtools: DevToolsConnection
  /** Resolves when the process has exited, for any reason. */
  readonly ended: Promise<void>
  private readonly process: ChildProcess
  /** The page that opens all others. */
  readonly hiddenPage: Promise<DevToolsSession>
  /** Decides whether a window that a page has opened by itself may stay. */
  allowsPopup: (openerId: string) => boolean = () => true
  /** Resolves once the hidden page's X window has been taken off the screen. */
  readonly hiddenWindow?: Promise<unknown>
  private readonly alphaApp?: AlphaApp
  private lastOpening: Promise<unknown> = Promise.resolve()
  private onNextPage?: (page: OpenedPage) => void
  private opened = 0
  private hiddenId?: string

  constructor(private readonly options: BrowserOptions) {
    const { desktop } = options
    prepareProfile(options.profile)
    this.hiddenWindow = desktop?.newWindows.next()
    this.alphaApp = desktop && new AlphaApp(options.profile)
    this.process = spawn(findChromium(), switches(options, this.alphaApp), {
      stdio: ['ignore', 'ignore', process.env['SHELL_VERBOSE'] ? 'inherit' : 'ignore', 'pipe', 'pipe'],
      env: {
        ...process.env,
        ...this.alphaApp?.env,
        BREAKPAD_DUMP_LOCATION: options.crashDumps,
        // Chromium finds the screen to capture by its English name.
        LANGUAGE: 'en_US',
      },
      // Ctrl+C in a terminal is for the client, which then closes the browser gracefully.
      detached: true,
    })
    this.ended = new Promise(done => {
      this.process.once('exit', () => done())
      this.process.once('error', () => done())
    })
    const [, , , output, input] = this.process.stdio
    this.devtools = new DevToolsConnection(output as Writable, input as Readable)
    this.hiddenPage = this.watchTargets()
    this.hiddenPage.catch(() => {})
    applyPermissions(this.session)
  }

  get session(): DevToolsSession {
    return this.devtools.browser
  }

  get pid(): number | undefined {
    return this.process.pid
  }

  /** Opens windows one after the other, so that it is clear which page belongs to which of them. */
  open(request: WindowRequest, prepare: (page: OpenedPage) => void): Promise<void> {
    const opening = this.lastOpening.then(async () => {
      const wantsAlpha = request.transparent && this.options.desktop !== undefined
      const transparent = wantsAlpha && (await this.openTransparent())
      if (transparent) return prepare(transparent)
      if (wantsAlpha) console.warn('No compositor or no support in Chromium: a transparent window is opaque')
      const popup = await this.openPopup(request)
      prepare({ ...popup, transparency: wantsAlpha ? 'unavailable' : undefined })
      popup.session.tell('Runtime.runIfWaitingForDebugger')
    })
    this.lastOpening = opening.catch(() => {})
    return opening
  }

  /** Each window opens with a width of its own, by which its X window is recognized. The steps allow for rounding. */
  private expectWindow(options?: { hidden: boolean }): { width: number; wid?: Promise<number> } {
    const width = 200 + 4 * (this.opened++ % 100)
    return { width, wid: this.options.desktop?.newWindows.next(width, options) }
  }

  private async openPopup(request: WindowRequest): Promise<OpenedPage> {
    const session = await this.hiddenPage
    const { width, wid } = this.expectWindow()
    const page = new Promise<OpenedPage>(found => (this.onNextPage = found))
    const features = `popup,noopener,width=${width},height=200`
    session.tell('Runtime.evaluate', {
      expression: `void open(${JSON.stringify(request.address() ?? blankPage)}, '', '${features}')`,
      userGesture: true,
    })
    return { ...(await page), wid }
  }

  private async openTransparent(): Promise<OpenedPage | undefined> {
    const { alphaApp } = this
    if (!(await this.options.desktop?.hasCompositor()) || !(await alphaApp?.isAvailable())) return
    const { hidden } = alphaApp!
    const { width, wid } = this.expectWindow({ hidden })
    const page = await alphaApp!.createWindow(width)
    if (!page) return
    if (hidden) await Promise.race([wid, page.session.ended])
    if (!hidden || (await alphaApp!.showWindow())) return { ...page, wid, transparency: 'alpha' }
    this.session.tell('Target.closeTarget', { targetId: page.targetId })
    return this.openTransparent()
  }

  /** Closes gracefully, so that the browser saves cookies and the like. */
  async close(): Promise<void> {
    this.session.tell('Browser.close')
    const late = setTimeout(() => this.process.kill('SIGKILL'), 5000)
    await this.ended
    clearTimeout(late)
  }

  private async watchTargets(): Promise<DevToolsSession> {
    const hiddenPage = new Promise<DevToolsSession>(found => {
      this.session.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
        const session = this.devtools.session(sessionId)
        const { targetId, type, url, openerId } = targetInfo
        if (type === 'page' && url.startsWith(blankPage)) {
          this.hiddenId = targetId
          found(session)
        } else if (type === 'page' && openerId === this.hiddenId) {
          this.onNextPage?.({ session, targetId })
        } else {
          // What a transparent window opens is of type "other", and ends by itself.
          const refused = openerId && (type === 'page' || type === 'other') && !this.allowsPopup(openerId)
          if (refused && type === 'page') this.session.tell('Target.closeTarget', { targetId })
          // Refused or not: the page that opened it may be paused with it.
          if (waitingForDebugger) session.tell('Runtime.runIfWaitingForDebugger')
          if (type === 'app' || !openerId) this.alphaApp?.onTarget(session, type, targetId)
        }
      })
    })
    await this.session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    })
    return hiddenPage
  }
}

export function findChromium(): string {
  const chosen = process.env['LUMORA_CHROMIUM']
  if (chosen) return chosen
  // Debian's command is a script that takes a tenth of a second before it starts this.
  const debian = '/usr/lib/chromium/chromium'
  if (existsSync(debian)) return debian
  const names = ['chromium', 'google-chrome', 'chromium-browser', 'google-chrome-stable']
  const folders = (process.env['PATH'] ?? '').split(delimiter)
  for (const name of names) {
    for (const folder of folders) {
      if (folder && existsSync(join(folder, name))) return join(folder, name)
    }
  }
  throw new Error('No Chromium found. On Debian: apt-get install chromium')
}

function switches(options: BrowserOptions, alphaApp?: AlphaApp): string[] {
  const { profile, commandLine, desktop, serverPort, acceleration } = options
  const asRoot = process.getuid?.() === 0
  const software = desktop && !existsSync('/dev/dri')
  const wanted = commandLine.withDefaults({
    'host-resolver-rules': `MAP ${new URL(pageOrigin).host}:80 127.0.0.1:${serverPort}`,
    // On Wayland this captures the screen without a picker and a notice of Chromium's own. X11 knows no such screen.
    'use-fake-ui-for-media-stream': desktop && isWayland() ? 'display-media-type=monitor' : undefined,
    'auto-select-desktop-capture-source': desktop ? 'Entire screen' : undefined,
    // Pages size their pictures by the screen, which headless Chromium reports as 800 x 600.
    'screen-info': desktop ? undefined : '{1920x1080}',
    'accept-lang': options.locale,
    // Otherwise WebRTC never connects on a machine that has only a loopback interface.
    'allow-loopback-in-peer-connection': '',
    'autoplay-policy': 'no-user-gesture-required',
    'disable-background-timer-throttling': '',
    'disable-backgrounding-occluded-windows': '',
    'disable-renderer-backgrounding': '',
    'disable-background-networking': '',
    'disable-component-update': '',
    'disable-default-apps': '',
    ...(alphaApp?.switches ?? { 'disable-extensions': '' }),
    'disable-features': 'Translate,MediaRouter',
    'disable-popup-blocking': '',
    'disable-sync': '',
    'force-device-scale-factor': String(desktop?.scale ?? 1),
    'hide-crash-restore-bubble': '',
    'no-default-browser-check': '',
    'no-first-run': '',
    'password-store': 'basic',
    // Only root needs to run without the sandbox; the other one hides the banner that warns of it.
    'no-sandbox': asRoot ? '' : undefined,
    'test-type': asRoot ? '' : undefined,
    'disable-gpu': acceleration ? undefined : '',
    'use-gl': software ? 'angle' : undefined,
    'use-angle': software ? 'swiftshader' : undefined,
    'enable-unsafe-swiftshader': software ? '' : undefined,
    // Compositing through SwiftShader costs eight times the CPU for a third of the frames. WebGL still works.
    'disable-gpu-compositing': existsSync('/dev/dri') ? undefined : '',
  })
  return [
    ...wanted.filter(item => !item.startsWith('--user-data-dir')),
    ...(desktop ? ['--ozone-platform=x11', `--class=${desktop.newWindows.className}`] : ['--headless']),
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    `--app=${blankPage}`,
    // For a Chromium that has no app windows. The others ignore it beside `--app`.
    blankPage,
  ]
}

/** Writes the settings that Chromium reads only from its profile, and cleans up after a killed client. */
function prepareProfile(profile: string): void {
  const file = join(profile, 'Default', 'Preferences')
  mkdirSync(join(profile, 'Default'), { recursive: true })
  for (const lock of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
    rmSync(join(profile, lock), { force: true })
  }
  let preferences: Record<string, Record<string, unknown>> = {}
  try {
    preferences = JSON.parse(readFileSync(file, 'utf8')) as typeof preferences
  } catch {
    // The first start, or a file that was being written when the power went: Chromium starts afresh.
  }
  preferences['browser'] = { ...preferences['browser'], custom_chrome_frame: false }
  preferences['profile'] = {
    ...preferences['profile'],
    exit_type: 'Normal',
    password_manager_enabled: false,
    // The service's cookies are third-party cookies for all of our pages.
    cookie_controls_mode: 0,
    block_third_party_cookies: false,
  }
  const quiet = { credentials_enable_service: false, translate: { enabled: false } }
  writeFileSync(file, JSON.stringify({ ...preferences, ...quiet }))
}
