import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { ensureCompositor } from '../../scripts/compositor'

export interface TestDisplay {
  /** Pass this to the client. Without Xvfb, DISPLAY is empty. */
  env: { DISPLAY: string }
  stop(): void
}

/** Kills the program when stdin closes, at the latest when the test process exits. */
const guarded = '"$@" & read _; kill $!'

/** Starts Xvfb on a free display number, with a window manager and a compositor. */
export async function startDisplay(size = '1920x1080', { compositor = true } = {}): Promise<TestDisplay> {
  const programs: ChildProcess[] = []
  let stopCompositor = () => {}
  const stop = () => {
    stopCompositor()
    for (const program of programs.splice(0).reverse()) program.stdin?.end()
  }

  /** Starts a program and returns its first output. */
  const start = async (display: string, ...command: string[]): Promise<string> => {
    const program = spawn('sh', ['-c', guarded, 'sh', ...command], {
      env: { ...process.env, DISPLAY: display },
      stdio: ['pipe', 'pipe', 'ignore'],
    })
    programs.push(program)
    const [text = ''] = (await Promise.race([
      once(program.stdout, 'data'),
      once(program.stdout, 'close'), // the program is not installed
    ])) as (Buffer | undefined)[]
    return text.toString().trim()
  }

  const screen = ['-screen', '0', `${size}x24`, '-nolisten', 'tcp']
  const number = await start('', 'Xvfb', '-displayfd', '1', ...screen)
  if (!number) {
    stop()
    return { env: { DISPLAY: '' }, stop }
  }
  const display = `:${number}`
  await start(display, 'openbox', '--startup', 'echo started')
  if (compositor) stopCompositor = await ensureCompositor(display)
  return { env: { DISPLAY: display }, stop }
}
