import { IDBFactory } from 'fake-indexeddb'
import { createElectron, type PlayedElectron } from '../electron'
import { PlayedPage } from '../page/page'
import type { Chance } from './chance'
import type { Clock } from './clock'
import { Line } from './line'
import { fetchOver, type Network } from './network'
import { nodeGlobals, nodeNames } from './node'
import { loadProgram } from '../programs/programs'
import type { HttpReply, School } from './school'

export interface ComputerOptions {
  name: string
  system: 'win32' | 'darwin'
  clock: Clock
  chance: Chance
  school: School
  folder: string
  console: Console
}

/** A computer with the client. Its disk and the browser's storage stay when the program ends. */
export class Computer {
  readonly line: Line
  readonly storage = new Map<string, string>()
  private readonly indexedDB = new IDBFactory()
  electron!: PlayedElectron
  private pages: PlayedPage[] = []
  private node?: ReturnType<typeof nodeGlobals>

  constructor(private readonly options: ComputerOptions) {
    this.line = new Line(options.clock, options.chance.branch(), options.school)
  }

  get name(): string {
    return this.options.name
  }

  /** The page of the main window. */
  get page(): PlayedPage {
    const page = this.openPages.find(({ windowId }) => windowId === 1)
    if (!page) throw new Error(`${this.name}: the main window has no page`)
    return page
  }

  get openPages(): PlayedPage[] {
    return (this.pages = this.pages.filter(page => !page.hasEnded))
  }

  /** Starts the client. */
  async start(args: string[] = []): Promise<void> {
    const { clock, chance, console, system, folder } = this.options
    const modules: Record<string, unknown> = {}
    const env = { HOME: folder, LUMORA_PLATFORM: system }
    const own = { argv: ['lumora', ...args], env, on() {}, once() {} }
    const process: object = Object.create(globalThis.process, Object.getOwnPropertyDescriptors(own))
    const node = (this.node = nodeGlobals({
      clock,
      chance: chance.branch(),
      console,
      modules,
      globals: { process },
    }))
    const { setTimeout, setImmediate, clearTimeout } = node.globals as typeof globalThis
    this.electron = createElectron({
      system,
      clock: { now: clock.now, setTimeout, setImmediate, clearTimeout: clearTimeout as never },
      folder,
      fetch: fetchOver(this.network),
      openPage: host => {
        const page = PlayedPage.open(host, {
          ...{
            clock,
            chance: chance.branch(),
            console,
            storage: this.storage,
            indexedDB: this.indexedDB,
            network: this.network,
          },
        })
        if (page) this.pages.push(page)
        return page
      },
      onEnd: () => this.end(),
    })
    modules['@/shell'] = this.electron.shell
    await loadProgram('main', nodeNames)(node.globals)
    this.electron.app.start()
  }

  /** The program ends at once. */
  cutPower(): void {
    this.electron?.app.kill()
  }

  private end(): void {
    this.node?.timers.end()
    this.pages = []
  }

  /** As the browser does, it adds the cookies of the host. */
  private readonly network: Network = {
    call: (request, listener, withCredentials) => {
      let hangUp = () => {}
      let hasEnded = false
      const { cookies } = this.electron
      const { hostname } = new URL(request.url)
      const onHead = (reply: HttpReply) => {
        for (const line of [reply.headers['set-cookie'] ?? []].flat())
          void keepCookie(cookies, request.url, line)
        listener.onHead(reply)
      }
      void cookies.get({ domain: hostname }).then(found => {
        if (hasEnded) return
        const cookie = found.map(({ name, value }) => `${name}=${value}`).join('; ')
        const headers = { ...request.headers, ...(withCredentials && cookie && { cookie }) }
        hangUp = this.line.call({ ...request, headers }, { ...listener, onHead })
      })
      return () => {
        hasEnded = true
        hangUp()
      }
    },
    connect: (url, onResult) => this.line.connect(url, {}, onResult),
  }
}

async function keepCookie(cookies: PlayedElectron['cookies'], url: string, line: string): Promise<void> {
  const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
  if (/max-age=0\b/i.test(line)) await cookies.remove(url, name)
  else await cookies.set({ url, name, value })
}
