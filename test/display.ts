import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'

export interface TestDisplay {
  /** Give this to the client. Where there is no Xvfb the client runs without a display. */
  env: { DISPLAY: string }
  stop(): void
}

/** A screen of its own with a window manager, on a number that is free. */
export async function startDisplay(size = '1920x1080'): Promise<TestDisplay> {
  const children: ChildProcess[] = []
  const stop = () => {
    for (const child of children.splice(0).reverse()) child.kill()
    process.off('exit', stop)
  }
  process.on('exit', stop)

  const start = async (command: string, args: string[], display = ''): Promise<string> => {
    const env = { ...process.env, DISPLAY: display }
    const child = spawn(command, args, { env, stdio: ['ignore', 'pipe', 'ignore', 'pipe'] })
    children.push(child)
    const answers = [child.stdio[1], child.stdio[3]] as Readable[]
    const [text] = (await Promise.race([
      ...answers.map(answer => once(answer, 'data')),
      once(child, 'exit').then(() => ['']),
    ])) as [Buffer | '']
    return text.toString().trim()
  }

  try {
    const number = await start('Xvfb', ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp'])
    if (!number) throw new Error('Xvfb has no display to give')
    const display = `:${number}`
    await start('openbox', ['--startup', 'echo started'], display)
    return { env: { DISPLAY: display }, stop }
  } catch {
    stop()
    return { env: { DISPLAY: '' }, stop }
  }
}
