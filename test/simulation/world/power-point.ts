import type * as AddinProgram from '../programs/addin'
import { loadProgram } from '../programs/programs'
import type { Clock } from './clock'
import type { Computer } from './computer'
import { macPlaces } from './mac'
import { fetchOver, networkOf } from './network'
import { nodeNames } from './node'
import { join } from 'node:path'

type Addin = AddinProgram.Addin | AddinProgram.MacAddin

/** PowerPoint with the add-in. `addin.state` is what it shows, and `addin.press` uses it. */
export class PowerPoint {
  private constructor(
    readonly addin: Addin,
    readonly end: () => void,
    private readonly clock: Clock,
  ) {
    addin.on('change', () => addin.state.error && (this.failedAt = clock.now()))
  }

  static async open(computer: Computer): Promise<PowerPoint> {
    const { clock, folder, system } = computer.options
    const node = computer.nodeFor({}, { fetch: fetchOver(networkOf(computer.line)) })
    await loadProgram('addin', nodeNames)(node.globals)
    const { Addin, MacAddin, PipeClient } = node.exports() as typeof AddinProgram
    const pipe = new PipeClient(join(folder, 'addin/lumoAppPipe'))
    const client = {
      startedAt: undefined,
      start: (...args: string[]) => void computer.start(args),
      stop: async () => {},
    }
    if (system === 'darwin') {
      const { documents, socket } = macPlaces(folder)
      const addin = new MacAddin({ port: 9008, socket, folder: documents }, client as never)
      addin.start()
      return new PowerPoint(addin, node.end, clock)
    }
    const addin = new Addin(pipe, client as never, 'https://127.0.0.1', folder)
    pipe.connect()
    const end = () => {
      pipe.disconnect()
      node.end()
    }
    return new PowerPoint(addin, end, clock)
  }

  private readonly openFiles = new Set<string>()
  busyUntil = 0
  /** When it last told why something failed, for instance because its slides can't be stored. */
  failedAt = 0

  /** With a dialog, so that it takes no commands, and the user presses nothing else. */
  get isBusy(): boolean {
    return this.clock.now() < this.busyUntil
  }

  beBusy(milliseconds: number): void {
    this.busyUntil = this.clock.now() + milliseconds
    void this.addin.press('freeze', { milliseconds })
  }

  /** The path tells how long the drive takes, as in "15 s". A file that is open comes to the front. */
  openFile(path: string): void {
    const seconds = this.openFiles.has(path) ? 1 : Number(/(\d+) s/.exec(path)?.[1] ?? 1)
    this.openFiles.add(path)
    this.clock.after(seconds * 1000, () => this.addin.openPath(path))
  }

  /** The user closes it. */
  close(): void {
    this.end()
  }
}
