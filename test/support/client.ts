import { once } from 'node:events'
import { chromium, type Browser, type Locator, type Page } from 'playwright-core'
import {
  launchClient,
  untilUsable,
  usesElectron,
  type LaunchedClient,
  type LaunchOptions,
  type RunningService,
} from '../../scripts/launch'
import type { RequestEntry } from '../../service/core/journal'
import { findLightChromium, lightArgs } from './light-chromium'
import { timeout, waitFor } from './waiting'

export type StartOptions = Omit<LaunchOptions, 'service' | 'output'>

/**
 * The real client, driven from outside. Get one from the fixtures or the rig. The arrow functions can be
 * destructured, and follow the main window across a restart, which a destructured `page` does not.
 */
export class ClientUnderTest {
  /** The page of the main window. */
  page!: Page
  /** What the client wrote to its standard streams so far. */
  readonly output: string[] = []
  /** Uncaught errors of all its pages. Any that are left here at the end fail the journey. */
  readonly pageErrors: Error[] = []
  private browser!: Browser
  launched!: LaunchedClient

  constructor(
    readonly service: RunningService,
    readonly profile: string,
    private readonly options: StartOptions,
  ) {}

  async start(changed: Partial<StartOptions> = {}): Promise<void> {
    const options = { ...this.options, ...changed }
    const headless = options.headless ?? !options.env?.['DISPLAY']
    const needsDevices = options.args?.some(one => one.startsWith('--use-fake-device-for-media-stream'))
    const browser = headless && !usesElectron && !needsDevices && { LUMORA_CHROMIUM: findLightChromium() }
    this.launched = await launchClient({
      ...options,
      args: [...(options.args ?? []), ...(browser ? lightArgs : [])],
      headless,
      env: { ...browser, ...options.env },
      service: this.service,
      profile: this.profile,
      output: line => this.output.push(line),
    })
    try {
      await this.launched.usable()
    } catch (error) {
      await this.launched.stop()
      throw new Error(this.output.slice(-30).join('\n'), { cause: error })
    }
    await this.attach()
  }

  /** Takes over a client that another program has started in place of this one, such as the add-in. */
  async reattach(): Promise<void> {
    const { devtools, page } = this.launched.plan
    await untilUsable(devtools, new Promise(() => {}), page)
    await this.attach()
  }

  private async attach(): Promise<void> {
    this.browser = await chromium.connectOverCDP(this.launched.devtools)
    for (const context of this.browser.contexts()) {
      context.setDefaultTimeout(timeout)
      context.on('weberror', event => this.pageErrors.push(event.error()))
      // Otherwise Playwright answers them, and a window's close button would close it without the 'close' event.
      context.on('dialog', () => {})
    }
    this.page = await this.window('/teacher/index.html')
  }

  /** The button with exactly this name, in the main window unless another page or element is given. */
  button = (name: string, within: Page | Locator = this.page) =>
    within.getByRole('button', { name, exact: true })

  /** The main window's route, such as "#/index". */
  route = () => new URL(this.page.url()).hash

  /** Navigates the main window to a route, such as "/index". */
  open = (route: string) => this.page.evaluate(`location.hash = ${JSON.stringify(route)}`)

  /** Sends on a channel as the main window's page. */
  send = (channel: string, payload?: unknown) => this.callBridge<void>('send', channel, payload)

  invoke = <T = unknown>(channel: string, payload?: unknown) => this.callBridge<T>('invoke', channel, payload)

  /** Commits a shared mutation in the main process, which relays it to every page. */
  dispatch = (type: string, payload?: unknown) => this.send('store-dispatch', { type, payload })

  /** The main process's copy of the store. */
  state = () => storeState(this.page)

  private callBridge<T>(method: string, channel: string, payload: unknown): Promise<T> {
    const args = payload === undefined ? [channel] : [channel, payload]
    return this.page.evaluate<T>(`bridge.${method}(...${JSON.stringify(args)})`)
  }

  /** The pages of all windows. */
  pages = () => this.browser.contexts().flatMap(context => context.pages())

  /** Waits for a window whose page's URL contains this text, such as "#/thank". */
  window(address: string): Promise<Page> {
    return waitFor(async () => {
      const page = this.pages().find(one => one.url().includes(address))
      // On a busy machine the page outlives its closed window for a while. The client answers it no more, so this
      // rejects once it is gone.
      await page?.evaluate('globalThis.bridge?.invoke("index-fetch-version")')
      return page
    }, `a window at ${address}`)
  }

  /** Starts a second instance on the same profile, which passes its command line to this one and exits. */
  async startAgain(...args: string[]): Promise<void> {
    const { profile, service } = this
    const second = await launchClient({ profile, service, args, headless: true, output: 'ignore' })
    await once(second.process, 'exit')
  }

  /** The service's requests to that path so far, newest last. */
  async requests(path: string): Promise<RequestEntry[]> {
    const log = await fetch(`${this.service.address}/_control/log?path=${encodeURIComponent(path)}`)
    return (await log.json()) as RequestEntry[]
  }

  /** The exit code, once the client has ended by itself. */
  ended(): Promise<number | null> {
    return this.launched.ended
  }

  /** Quits the client. Its profile and the service stay. */
  async quit(): Promise<void> {
    await this.browser.close()
    await this.launched.stop()
  }

  /** As a power cut would: neither the browser nor the main process gets to write anything down. */
  async kill(): Promise<void> {
    const ended = this.ended()
    const devtools = await this.browser.newBrowserCDPSession()
    const { processInfo } = await devtools.send('SystemInfo.getProcessInfo')
    // First, because it starts again when its browser has gone.
    this.launched.process.kill('SIGKILL')
    // A process that is just starting has the id 0, which would kill this whole test run.
    for (const { id } of processInfo.filter(({ id }) => id > 0)) {
      try {
        process.kill(id, 'SIGKILL')
      } catch {
        // It has gone with its parent.
      }
    }
    await ended
    // The browser outlives the main process for a moment, and `reattach` must not take it for the next one.
    await waitFor(() => !this.browser.isConnected(), 'the browser to exit')
  }

  async restart(changed?: Partial<StartOptions>): Promise<void> {
    await this.quit()
    await this.start(changed)
  }
}

/** The main process's copy of the store, read through any of the client's pages. */
export const storeState = (page: Page) =>
  page.evaluate<Record<string, unknown>>(`new Promise(resolve => {
    const stop = bridge.on('store', notice => {
      if (!('state' in notice)) return
      stop()
      resolve(notice.state)
    })
    bridge.send('store-join')
  })`)
