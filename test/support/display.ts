import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { ensureCompositor } from '../../scripts/compositor'

export interface TestDisplay {
  /** Pass this to the client. Without Xvfb, as on Windows and macOS, DISPLAY is empty. */
  env: NodeJS.ProcessEnv & { DISPLAY: string }
  /** For signals to the window manager. */
  manager?: number
  stop(): void
}

/** Programs that end together, at the latest with this process. */
export class ProgramGroup {
  private readonly programs: ChildProcess[] = []

  /** Returns the program's first output, or nothing if it has ended or is not installed. */
  async start(env: NodeJS.ProcessEnv, ...command: string[]): Promise<string> {
    const program = spawn('sh', ['-c', guarded, 'sh', ...command], {
      env: { ...process.env, ...env },
      stdio: ['pipe', 'pipe', 'ignore'],
      // As for the compositor: Ctrl+C would end only the shell.
      detached: true,
    })
    this.programs.push(program)
    const [text = ''] = (await Promise.race([
      once(program.stdout, 'data'),
      once(program.stdout, 'close'),
    ])) as (Buffer | undefined)[]
    return text.toString().trim()
  }

  /** The process group of the program that was started last. */
  get last(): number {
    return -this.programs.at(-1)!.pid!
  }

  stop(): void {
    for (const program of this.programs.splice(0).reverse()) program.stdin?.end()
  }
}

/** Ends the program when stdin closes, at the latest when the test process exits, and kills what doesn't end by itself. */
const guarded = '"$@" & read _; kill $!; sleep 5; kill -9 0'

/**
 * Takes its process id as the display's number. A server that ends deletes the socket of its number, even if another
 * one has just taken that.
 */
const server = 'exec Xvfb :$$ -displayfd 1 -nolisten tcp -screen 0 "$0"'

/** Starts Xvfb on a display number of its own, with a window manager and a compositor. */
export async function startDisplay(size = '1920x1080', { compositor = true } = {}): Promise<TestDisplay> {
  if (process.platform !== 'linux') return { env: { DISPLAY: '' }, stop: () => {} }
  const group = new ProgramGroup()
  let stopCompositor = () => {}
  const stop = () => {
    stopCompositor()
    group.stop()
  }
  const number = await group.start({}, 'sh', '-c', server, `${size}x24`)
  if (!number) {
    stop()
    return { env: { DISPLAY: '' }, stop }
  }
  const display = `:${number}`
  await group.start({ DISPLAY: display }, 'openbox', '--startup', 'echo started')
  const manager = group.last
  if (compositor) stopCompositor = await ensureCompositor(display)
  // The developer's own desktop may have another scale, and Wayland.
  return { env: { DISPLAY: display, GDK_SCALE: '1', WAYLAND_DISPLAY: '' }, manager, stop }
}
