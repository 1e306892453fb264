import type { PipeMessage } from '@/shared/addin-frames'
import type { FromMacAddin } from '@/shared/addin-messages'
import { createServer, request } from 'node:http'
import { rmSync } from 'node:fs'
import { json } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'

const keptCalls = 5000

export type Command = (parameters: unknown[]) => unknown

/** The add-in's link on macOS: it posts to the client, which calls it by AppleScript. */
export class EndpointClient {
  /** The macros that the client has called, oldest first. */
  readonly received: PipeMessage[] = []
  /** The client places the program's window: left, top, right and bottom. */
  onBounds: (edges: [number, number, number, number]) => void = () => {}
  /** The program's window. */
  window = { collapsed: false, name: '' }
  /** The path of the active presentation. */
  activePath = () => ''
  /** Of all that are open. */
  paths = (): string[] => []
  hasShow = () => false
  /** Set while the program does not react. */
  private frozen: Promise<void> | undefined
  private last: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly port: number,
    socketPath: string,
    private readonly commands: Record<string, Command>,
  ) {
    rmSync(socketPath, { force: true })
    createServer(async (call, response) => {
      const { name, parameters } = (await json(call)) as { name: string; parameters: unknown[] }
      await this.frozen
      const answer = await this.answer(name, parameters).catch((error: Error) => ({ error: error.message }))
      response.end(JSON.stringify(answer))
    }).listen(socketPath)
  }

  private async answer(name: string, parameters: unknown[]) {
    if (name === 'macro') {
      const [macro, values] = parameters as [string, unknown[]]
      if (this.received.push({ op: macro, parameters: values }) > keptCalls) this.received.shift()
      if (!Object.hasOwn(this.commands, macro)) throw new Error(`There is no macro ${macro}.`)
      return { result: await this.commands[macro]!(values) }
    }
    if (name === 'presentation') return { result: this.activePath() }
    if (name === 'presentations') return { result: this.paths() }
    if (name === 'count')
      return { result: Number(parameters[0] === 'presentations' ? this.activePath() !== '' : this.hasShow()) }
    if (name !== 'running') this.received.push({ op: name, parameters })
    if (name === 'bounds') this.onBounds(parameters as [number, number, number, number])
    if (name === 'version') return { result: '16.78' }
    const { collapsed } = this.window
    return { result: name === 'window' ? { ...this.window, visible: !collapsed } : undefined }
  }

  /** In order, each on a connection of its own: the client takes "keep-alive" for another program. */
  send(...messages: FromMacAddin[]): Promise<void> {
    const sent = this.last.then(async () => {
      await this.frozen
      for (const message of messages) await this.post(JSON.stringify(message))
    })
    this.last = sent.catch(() => {})
    return sent
  }

  /** `npm start` starts the client at the same time, so the first message waits until it listens. */
  async greet(hello: FromMacAddin): Promise<void> {
    while (!(await this.post(JSON.stringify(hello)))) await sleep(500)
  }

  /** Resolves to whether a client has taken it. Without one the message is lost. */
  private post(text: string): Promise<boolean> {
    return new Promise(done => {
      const call = request({ host: '127.0.0.1', port: this.port, method: 'POST', agent: false }, response =>
        response.resume().on('end', () => done(true)),
      )
      call.on('error', () => done(false))
      call.end(text)
    })
  }

  freeze(milliseconds: number): void {
    this.frozen = sleep(milliseconds).then(() => (this.frozen = undefined))
  }
}
