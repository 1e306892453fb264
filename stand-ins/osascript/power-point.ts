/*
 * Sends each command as a JSON POST over the program's socket and settles with the `result` or the
 * `error` of the answer.
 */
import { request } from 'node:http'
import { json } from 'node:stream/consumers'

/** The stand-in presentation program, which takes commands on a socket while it runs. */
export class PowerPoint {
  constructor(private readonly socketPath: string) {}

  /**
   * Any failure counts as not running, also an error that the program itself answers.
   */
  isRunning = (): Promise<boolean> =>
    this.command('running').then(
      () => true,
      () => false,
    )

  command(name: string, parameters: unknown[] = []): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // Without an agent, each command has a connection of its own and none is kept open
      // afterwards.
      const call = request({ socketPath: this.socketPath, method: 'POST', agent: false }, async response => {
        const { result, error } = (await json(response)) as { result?: unknown; error?: string }
        if (error) reject(new Error(`Microsoft PowerPoint got an error: ${error}`))
        else resolve(result)
      })
      call.on('error', () => reject(new Error('Application isn’t running. (-600)')))
      call.end(JSON.stringify({ name, parameters }))
    })
  }
}
