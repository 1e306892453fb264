import { spawn, type ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { end, programCommand, type LaunchedClient, type RunningService } from './launch'
import { snapshotBuild } from './snapshot'

export interface RunningAddin {
  /** Where its calls are; see stand-ins/addin/README.md. */
  address: string
  process: ChildProcess
  ended: Promise<void>
  /** Also ends a client that it has started. */
  stop(): Promise<void>
}

interface AddinOptions {
  /** It links to this client, and starts it the same way once it has ended. */
  client: Pick<LaunchedClient, 'plan' | 'ended'>
  service: Pick<RunningService, 'address'>
  window: boolean
}

/** Starts the stand-in presentation program. It ends with this process at the latest. */
export function launchAddin({ client, service, window }: AddinOptions): Promise<RunningAddin> {
  const { command, env, pipe } = client.plan
  const file = join(snapshotBuild(), 'out/addin/main.js')
  const data = mkdtempSync(join(tmpdir(), 'lumora-addin-'))
  const [program = '', ...args] = [
    ...(window ? [...programCommand(file), '--window', `--user-data-dir=${data}`] : [process.execPath, file]),
    ...command.filter(item => item.startsWith('--force-device-scale-factor')),
    `--pipe=${pipe}`,
    `--folder=${data}`,
    `--service=${service.address}`,
    `--client=${JSON.stringify(command)}`,
  ]
  const child = spawn(program, args, {
    env: { ...env, ELECTRON_RUN_AS_NODE: undefined },
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
  })

  const ended = new Promise<void>(resolve => child.once('exit', () => resolve())).then(() => {
    try {
      rmSync(data, { recursive: true, force: true, maxRetries: 10 })
    } catch {
      // The browser of a killed program is still writing there.
    }
  })
  void client.ended.then(() => {
    if (child.exitCode === null && child.signalCode === null) void ended.then(client.plan.openDevTools())
  })

  return new Promise((resolve, reject) => {
    void ended.then(() => reject(new Error('The stand-in add-in ended before it was ready.')))
    createInterface({ input: child.stdout! }).on('line', line => {
      if (!line.startsWith('ready ')) return console.log(line)
      const { address } = JSON.parse(line.slice('ready '.length)) as { address: string }
      resolve({ address, process: child, ended, stop: () => end(child).then(() => ended) })
    })
  })
}
