import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { programCommand, usesElectron } from '../../../scripts/launch'

type Shell = typeof import('@/shell')
type Message = { id?: number; value?: unknown; problem?: string; event?: string; argv?: string[] }

export interface Fixture {
  /** Runs a function in the main process. It sees nothing of the test but its argument. */
  run<T, A>(code: (shell: Shell, argument: A) => T, argument?: A): Promise<Awaited<T>>
  /** The events that `app` has emitted so far. */
  events: string[]
  argvOfSecond: string[][]
  process: ChildProcess
  ended: Promise<unknown>
}

/** Electron runs no TypeScript, so there the fixture is built, with its pages at their usual relative paths. */
async function buildForElectron(): Promise<string> {
  const [{ build }, { nodeConfig }] = await Promise.all([import('vite'), import('../../../vite.config')])
  const source = 'test/shell/small-client'
  const program = `.cache/small-client-${process.env['VITEST_POOL_ID'] ?? 0}`
  await build(nodeConfig(`${source}/main.ts`, `${program}/main`, 'es'))
  cpSync(source, join(program, source), { recursive: true, filter: file => !file.endsWith('.ts') })
  const manifest = { name: 'small-client', version: '1.0.0', type: 'module', main: 'main/main.js' }
  writeFileSync(join(program, 'package.json'), JSON.stringify(manifest))
  return join(program, manifest.main)
}
const builtFixture = usesElectron ? await buildForElectron() : ''

const folders: string[] = []

export function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'shell-'))
  folders.push(folder)
  return folder
}

/** The browser of a killed client needs a moment to notice, and to write its last files. */
export async function removeFolders(): Promise<void> {
  const withRetries = { recursive: true, force: true, maxRetries: 20, retryDelay: 50 }
  await Promise.all(folders.splice(0).map(folder => rm(folder, withRetries)))
}

/** Starts the fixture client. `folder` keeps its user data; without one it gets a fresh folder. */
export function startFixture(
  env: NodeJS.ProcessEnv,
  { folder = newFolder(), args = [] as string[] } = {},
): Fixture {
  const [command = '', ...program] = usesElectron
    ? programCommand(builtFixture)
    : [process.execPath, '--import', 'tsx', 'test/shell/small-client/main.ts']
  // Electron can't do without a display.
  const display = usesElectron && { DISPLAY: env.DISPLAY || process.env['DISPLAY'] }
  const client = spawn(command, [...program, `--user-data-dir=${folder}`, ...args], {
    env: { ...process.env, ...env, ...display, ELECTRON_RUN_AS_NODE: undefined },
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  })
  const waiting = new Map<number, (message: Message) => void>()
  const events: string[] = []
  const argvOfSecond: string[][] = []
  client.on('message', (message: Message) => {
    if (message.id !== undefined) waiting.get(message.id)?.(message)
    if (message.event) events.push(message.event)
    if (message.argv) argvOfSecond.push(message.argv)
  })
  const ended = once(client, 'exit')
  let lastId = 0
  return {
    events,
    argvOfSecond,
    process: client,
    ended,
    run: (code, argument) =>
      new Promise((done, failed) => {
        const id = ++lastId
        waiting.set(id, ({ value, problem }) => (problem ? failed(new Error(problem)) : done(value as never)))
        client.send({ id, code: String(code), argument })
        void ended.then(() => failed(new Error('The client has ended.')))
      }),
  }
}
