import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'

/** Starts the client as the add-in does: in the background, and independent of the presentation program. */
export class ClientProcess {
  private child: ChildProcess | undefined
  /** When it was last started, until the client has been told. */
  startedAt: number | undefined
  /** What the start script has set for clients. With a window, this process soon loses some of it. */
  private readonly env = { ...process.env }

  constructor(private readonly command: string[]) {}

  start(...launch: string[]): void {
    const [program, ...args] = this.command
    if (!program || this.child) return
    this.startedAt = Date.now()
    this.child = spawn(program, [...args, ...launch], { stdio: 'ignore', env: this.env })
      .on('error', error => console.error('The client did not start:', error.message))
      .on('close', () => (this.child = undefined))
  }

  /** A client that is linked only hides at the first request. */
  async stop(): Promise<void> {
    const { child } = this
    if (!child) return
    const timer = setInterval(() => child.kill(), 500)
    child.kill()
    await once(child, 'close')
    clearInterval(timer)
  }
}
