import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import {
  launchClient,
  launchService,
  type LaunchedClient,
  type LaunchOptions,
  type RunningService,
} from '../../scripts/launch'
import type { RequestEntry } from '../../service/core/journal'

export interface StartOptions extends Omit<LaunchOptions, 'service' | 'output'> {
  /** A service that several clients share; the one who started it stops it. */
  service?: RunningService
}

/** The real client in front of a stand-in service, driven from outside as a person would. */
export class ClientUnderTest {
  /** The page of the main window. */
  page!: Page
  /** What the client wrote to its standard streams so far. */
  readonly output: string[] = []
  private browser!: Browser
  private launched!: LaunchedClient

  constructor(
    readonly service: RunningService,
    readonly profile: string,
    private readonly options: StartOptions,
  ) {}

  async start(changed: Partial<StartOptions> = {}): Promise<void> {
    const options = { ...this.options, ...changed }
    this.launched = await launchClient({
      headless: !options.env?.['DISPLAY'],
      ...options,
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
    this.browser = await chromium.connectOverCDP(this.launched.devtools)
    this.page = await this.window('/teacher/index.html')
  }

  /** The page whose address holds this piece, such as "#/thank". Waits until there is one. */
  async window(address: string): Promise<Page> {
    const deadline = Date.now() + 20_000
    while (Date.now() < deadline) {
      const pages = this.browser.contexts().flatMap(context => context.pages())
      const found = pages.find(page => page.url().includes(address))
      if (found) return found
      await new Promise(next => setTimeout(next, 30))
    }
    throw new Error(`No window shows ${address}.`)
  }

  /** Starts the client once more on the same data: it hands its command line over to this one and ends. */
  async startAgain(...args: string[]): Promise<void> {
    const { profile, service } = this
    const second = await launchClient({ profile, service, args, headless: true, output: 'ignore' })
    await once(second.process, 'exit')
  }

  /** What was asked of the service under that path so far, newest last. */
  async requests(path: string): Promise<RequestEntry[]> {
    const log = (await (await fetch(`${this.service.address}/_control/log`)).json()) as RequestEntry[]
    return log.filter(entry => entry.path === path)
  }

  /** Shows the gallery, once the page has found that nobody is signed in and has gone to the login page. */
  async openGallery(): Promise<void> {
    await this.page.waitForURL(/#\/login/)
    await this.page.evaluate(`location.hash = '/gallery'`)
  }

  /** The exit code, once the client has ended by itself. */
  ended(): Promise<number | null> {
    return this.launched.ended
  }

  /** Ends the client and leaves its data and its service as they are. */
  async quit(): Promise<void> {
    await this.browser.close()
    await this.launched.stop()
  }

  /** Ends it as a power cut does. */
  async kill(): Promise<void> {
    const ended = this.ended()
    this.launched.process.kill('SIGKILL')
    await ended
    await this.browser.close()
  }

  async restart(changed?: Partial<StartOptions>): Promise<void> {
    await this.quit()
    await this.start(changed)
  }

  async stop(): Promise<void> {
    await this.quit()
    if (!this.options.service) await this.service.stop()
    if (!this.options.profile) await rm(this.profile, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Starts the client on an empty profile; headless unless `env` names a display. */
export async function startClient(options: StartOptions = {}): Promise<ClientUnderTest> {
  const profile = options.profile ?? (await mkdtemp(join(tmpdir(), 'lumora-')))
  const service = options.service ?? (await launchService(join(profile, 'service')))
  const client = new ClientUnderTest(service, profile, options)
  await client.start()
  return client
}
