import type * as AddinProgram from '../programs/addin'
import { loadProgram } from '../programs/programs'
import type { Clock } from './clock'
import type { Computer } from './computer'
import { fetchOver, networkOf } from './network'
import { nodeNames } from './node'
import { join } from 'node:path'

type Addin = AddinProgram.Addin

/** PowerPoint on a Windows computer. `addin.state` is what it shows, and `addin.press` uses it. */
export class PowerPoint {
  private constructor(
    readonly addin: Addin,
    readonly end: () => void,
    private readonly clock: Clock,
  ) {}

  static async open(computer: Computer): Promise<PowerPoint> {
    const { folder } = computer.options
    const node = computer.nodeFor({}, { fetch: fetchOver(networkOf(computer.line)) })
    await loadProgram('addin', nodeNames)(node.globals)
    const { Addin, PipeClient } = node.exports() as typeof AddinProgram
    const pipe = new PipeClient(join(folder, 'addin/lumoAppPipe'))
    const client = {
      startedAt: undefined,
      start: (...args: string[]) => void computer.start(args),
      stop: async () => {},
    }
    const addin = new Addin(pipe, client as never, 'https://127.0.0.1', folder)
    pipe.connect()
    const end = () => {
      pipe.disconnect()
      node.end()
    }
    return new PowerPoint(addin, end, computer.options.clock)
  }

  /** Its file's name tells how long the drive takes, as in "15 s". */
  openFile(path: string): void {
    const seconds = Number(/(\d+) s/.exec(path)?.[1] ?? 1)
    this.clock.after(seconds * 1000, () => this.addin.openPath(path))
  }

  /** The user closes it. */
  close(): void {
    this.end()
  }
}
