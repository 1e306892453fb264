import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { freePort, launchService, type RunningService } from '../../scripts/launch'
import { AddinUnderTest, type Show } from './addin'
import { setup as buildIfChanged } from './built-client'
import { ClientUnderTest, type StartOptions } from './client'
import { startDisplay } from './display'
import { missingForGnome, startGnome } from './gnome'
import { attendLesson, enterLesson, seededLesson, type Lesson } from './lesson'
import { findLightChromium } from './light-chromium'
import { sitDownAt } from './person'
import { School } from './school'
import { captureScreen, type Screen } from './screen'
import { confirmServer, openHome } from './sign-in'
import { timeout, waitFor } from './waiting'

export interface ClientOptions extends StartOptions {
  /** Without it the client starts in Chinese, and shows the user's own language after the sign-in. */
  language?: 'zh_CN' | 'en'
}

export interface SignInOptions extends ClientOptions {
  /** The name of the person to sign in. */
  as?: string
}

const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 10 })

/** Starts a stand-in service that removes its data folder when it stops. */
export async function startService(): Promise<RunningService> {
  const data = await mkdtemp(join(tmpdir(), 'lumora-service-'))
  const service = await launchService(data)
  return { ...service, stop: () => service.stop().then(() => removeFolder(data)) }
}

/** Starts what one journey or script needs around a service, and stops all of it at the end. */
export class Rig {
  readonly school: School
  readonly clients: ClientUnderTest[] = []
  /** The screen that clients open on, once `screen()` has been called. */
  currentScreen?: Screen
  /** Environment of the clients that start from now on. */
  private readonly env: NodeJS.ProcessEnv = {}
  private readonly cleanups: (() => unknown)[] = []
  private launchedBrowser?: Promise<Browser>

  /** `skip` is called, and must throw, when this machine lacks something that was asked for. */
  constructor(
    readonly service: RunningService,
    private readonly skip = (reason: string): never => {
      throw new Error(`This script ${reason}.`)
    },
  ) {
    this.school = new School(service)
  }

  /** A client on a new profile, at the login page's choice of server. Headless unless there is a screen. */
  async client({ language, ...options }: ClientOptions = {}): Promise<ClientUnderTest> {
    const otherSystem = process.platform !== 'linux' && options.env?.['LUMORA_PLATFORM']
    if (otherSystem) this.skip(`runs as on ${otherSystem}, which tests do on Linux only`)
    const client = new ClientUnderTest(this.service, options.profile ?? (await this.folder()), {
      ...options,
      args: [
        language === 'en' ? '--lang=en-US' : '--lang=zh-CN',
        // Chromium ignores navigations after 200 in ten seconds, which a journey can reach.
        '--disable-ipc-flooding-protection',
        ...(options.args ?? []),
      ],
      // On macOS all clients would wait for the add-in at the same port.
      env: { ...this.env, LUMORA_ADDIN_PORT: String(await freePort()), ...options.env },
    })
    await client.start()
    this.clients.push(client)
    this.onStop(() => client.quit())
    // A given profile may be signed in already.
    if (!options.profile) await client.page.locator('.login-page').waitFor()
    if (language) await client.dispatch('setNormalSet', { lang: language, langHasChange: 1 })
    return client
  }

  /** A client on the home page. */
  async signedIn({ as, ...options }: SignInOptions = {}): Promise<ClientUnderTest> {
    const client = await this.client(options)
    await confirmServer(client)
    await openHome(client, as)
    return client
  }

  /** A client that presents a running lesson. */
  async inLesson(options: SignInOptions & { inviteCode?: string } = {}): Promise<ClientUnderTest & Lesson> {
    const client = await this.signedIn({ as: seededLesson.teacher, ...options })
    const lesson = await enterLesson(client, options.inviteCode)
    // A person is never in a lesson before the client has its shortcuts.
    if (this.currentScreen) await waitFor(() => client.output.includes('global shortcuts: registered'))
    return Object.assign(client, lesson)
  }

  /** A client that attends a running lesson in student mode. A colleague of the teacher observes it. */
  async asStudent(options: SignInOptions & { inviteCode?: string } = {}): Promise<ClientUnderTest & Lesson> {
    const client = await this.signedIn({ as: seededLesson.student, ...options })
    return Object.assign(client, await attendLesson(client, options.inviteCode))
  }

  /** The stand-in presentation program, linked to this client. It has windows if there is a screen. */
  async addin(client: ClientUnderTest): Promise<AddinUnderTest> {
    // Windows has only one pipe for all clients, and on macOS they would talk to the real PowerPoint.
    if (process.platform !== 'linux') this.skip('needs the stand-in add-in, which tests have on Linux only')
    const addin = new AddinUnderTest(client, this.currentScreen !== undefined)
    await addin.start()
    this.onStop(() => addin.stop())
    return addin
  }

  /** A client that presents a running lesson over the add-in's slide show, on its first slide. */
  async inShow(options: SignInOptions & { inviteCode?: string } = {}): Promise<ClientUnderTest & Show> {
    const client = await this.inLesson(options)
    const addin = await this.addin(client)
    await addin.startShow()
    return Object.assign(client, { addin })
  }

  /** A virtual display. Clients that start after this call open real windows on it. */
  async screen(size?: string): Promise<Screen> {
    if (process.platform !== 'linux') this.skip('needs an X display, which only Linux has')
    const display = await startDisplay(size)
    this.onStop(() => display.stop())
    if (!display.env.DISPLAY) this.skip('needs Xvfb, which is not installed')
    const person = await sitDownAt(display.env)
    return this.use({ ...person, env: display.env, screenshot: file => captureScreen(display.env, file) })
  }

  /** The same with GNOME on Wayland, which most people have who try the client on Linux. */
  async gnome(): Promise<Screen> {
    const missing = missingForGnome()
    if (missing.length > 0) this.skip(`needs ${missing.join(', ')}, not installed here`)
    const start = () => startGnome(cleanup => this.onStop(cleanup))
    // In one of some hundred starts GNOME 43 hangs for good as it looks for an input method.
    return this.use(await start().catch(start))
  }

  private use(screen: Screen): Screen {
    this.onStop(() => screen.leave())
    Object.assign(this.env, screen.env)
    return (this.currentScreen = screen)
  }

  /** An ordinary headless browser, apart from the client. */
  browser(): Promise<Browser> {
    if (process.platform !== 'linux') this.skip('needs the Chromium that is installed on Linux only')
    this.launchedBrowser ??= chromium
      .launch({ executablePath: findLightChromium(), args: ['--no-sandbox'] })
      .then(browser => {
        this.onStop(() => browser.close())
        return browser
      })
    return this.launchedBrowser
  }

  /** The phone page, signed in; `join` is an invite code. `school.checkIn` is cheaper if the page is not needed. */
  async phone(name: string, { join = '', language = 'zh_CN' } = {}): Promise<Page> {
    const browser = await this.browser()
    const locale = language.replace('_', '-')
    const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true, locale })
    page.setDefaultTimeout(timeout)
    await page.goto(`${this.service.address}/phone/${join && `?join=${join}`}`)
    await page.getByText(name, { exact: true }).click()
    await page.locator('header').getByText(name, { exact: true }).waitFor()
    return page
  }

  /**
   * Replaces a system program such as xdg-open for the clients that start after this call. The returned
   * function lists the arguments of all its calls so far.
   */
  async fakeProgram(name: string): Promise<() => Promise<string[]>> {
    if (process.platform !== 'linux') this.skip(`replaces ${name}, which the client runs on Linux only`)
    const folder = await this.folder()
    const log = join(folder, 'arguments.txt')
    await writeFile(log, '')
    await writeFile(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" >> "${log}"\n`, { mode: 0o755 })
    this.env['PATH'] = [folder, this.env['PATH'] ?? process.env['PATH']].join(delimiter)
    return async () => (await readFile(log, 'utf8')).split('\n').slice(0, -1)
  }

  /** An empty temporary folder. */
  async folder(): Promise<string> {
    const folder = await mkdtemp(join(tmpdir(), 'lumora-'))
    this.onStop(() => removeFolder(folder))
    return folder
  }

  /** Cleanups run in reverse order. */
  onStop(cleanup: () => unknown): void {
    this.cleanups.push(cleanup)
  }

  async stop(): Promise<void> {
    const errors: unknown[] = []
    for (const cleanup of this.cleanups.splice(0).reverse()) {
      try {
        await cleanup()
      } catch (error) {
        errors.push(error)
      }
    }
    if (errors.length > 0) throw new AggregateError(errors, 'The rig did not stop cleanly.')
  }
}

/** For scripts outside the test runner: builds if needed, runs `script` with a rig, and stops everything. */
export async function withRig(script: (rig: Rig) => Promise<void>): Promise<void> {
  buildIfChanged()
  const service = await startService()
  const rig = new Rig(service)
  try {
    await script(rig)
  } finally {
    for (const error of rig.clients.flatMap(client => client.pageErrors)) console.error('Page error:', error)
    await rig.stop().finally(() => service.stop())
  }
}
