import { spawn, type ChildProcess, type IOType } from 'node:child_process'
import { createHash, X509Certificate } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { createServer } from 'node:net'
import { homedir, tmpdir } from 'node:os'
import { delimiter, dirname, join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { connect } from 'node:tls'
import { fileURLToPath } from 'node:url'
import { WebSocket } from 'ws'
import { proxyDevTools } from './devtools-proxy'
import { pipePath } from '@/main/platform/pipe'
import { deployment } from '@/shared/deployment'
import { systemFolders } from '@/shell/chromium/paths'
import manifest from '../package.json'
import { resolverRules } from '../service/core/address'
import { prepareMacProfile } from './mac-profile'
import { snapshotBuild } from './snapshot'
import { updateKeyFile } from './update-key'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')

/** Linux runs the main process on Node with the Chromium shell unless told otherwise, the others on Electron. */
export const usesElectron = process.env['LUMORA_SHELL'] === 'electron' || process.platform !== 'linux'

// Playwright would ask the terminal's proxy even for this machine.
const withoutProxy = process.env['no_proxy'] || process.env['NO_PROXY']
process.env['no_proxy'] = [withoutProxy, '127.0.0.1', 'localhost'].filter(Boolean).join()

/** A running stand-in service: its address and the public key that the client may trust. */
export interface RunningService {
  address: string
  port: number
  spki: string
  /** Lines to print at start: the accounts, and the addresses of the phone page and the console. */
  greeting: string[]
  stop(): Promise<void>
}

export interface LaunchOptions {
  /** Keeps everything the client writes in this folder. Without it the user's own folders are used. */
  profile?: string
  /** DevTools port; a free one is taken when it is missing. */
  devtools?: number
  headless?: boolean
  /** The client's own command line. */
  args?: string[]
  env?: NodeJS.ProcessEnv
  service?: Pick<RunningService, 'port' | 'spki'>
  /** The built main process to run instead of the client's, and a part of its first page's URL. */
  program?: { file: string; page: string }
  /** Gets what the client writes to its standard streams. */
  output?: 'inherit' | 'errors' | 'ignore' | ((line: string) => void)
}

export interface LaunchedClient {
  /** The current main process; it changes when the client relaunches itself. */
  readonly process: ChildProcess
  /** The exit code, once the client has exited without relaunching. */
  readonly ended: Promise<number | null>
  devtools: string
  plan: ClientPlan
  /** When the main window's page became usable, in epoch milliseconds. Rejects if the client exits first. */
  usable(): Promise<number>
  stop(): Promise<void>
}

/** The client in a program folder, as `LaunchOptions.program`. */
export const clientIn = (folder: string) => ({
  file: join(folder, 'out/main/main.js'),
  page: '/teacher/index.html',
})

/** How to start a client. The stand-in add-in uses it to start the same one again. */
export interface ClientPlan {
  command: string[]
  env: NodeJS.ProcessEnv
  devtools: string
  /** The path of the pipe on which the client waits for the add-in. */
  pipe: string
  /** A part of its first page's URL. */
  page: string
  /** Makes `devtools` reachable until the returned function is called. */
  openDevTools(): () => void
}

async function planClient(options: LaunchOptions): Promise<ClientPlan> {
  const port = options.devtools || (await freePort())
  const needsProxy = !usesElectron && !options.headless
  const chromiumPort = needsProxy ? await freePort() : port
  const switches = [`--remote-debugging-port=${chromiumPort}`]
  // Electron has no headless mode: there the windows are always shown.
  if (options.headless && !usesElectron) switches.push('--headless')
  if (options.service) {
    switches.push(`--host-resolver-rules=${resolverRules(options.service.port)}`)
    // A proxy would resolve the names itself. The headless shell knows only the second switch.
    switches.push('--no-proxy-server', '--proxy-server=direct://')
    switches.push(`--ignore-certificate-errors-spki-list=${options.service.spki}`)
  }
  const env: NodeJS.ProcessEnv = {
    // By default glibc keeps what is freed in an arena for each of Node's threads.
    MALLOC_ARENA_MAX: '2',
    // Buffers of this size go back to the system at once. In the heap they left holes of 10 MB and more.
    MALLOC_MMAP_THRESHOLD_: '32768',
    ...process.env,
    ...(options.service && (await sfuKeyOf(options.service))),
    ...options.env,
  }
  let userData = join(systemFolders['appData']!(), manifest.productName)
  if (options.profile) {
    const profile = resolve(options.profile)
    userData = join(profile, 'client')
    switches.push(`--user-data-dir=${userData}`)
    for (const folder of ['Documents', 'Desktop', 'Download']) {
      env[`XDG_${folder.toUpperCase()}_DIR`] = join(profile, folder)
    }
  }
  const { file, page } = options.program ?? clientIn(snapshotBuild())
  const pipe = pipePath(userData)
  if (process.platform === 'linux' && env['LUMORA_PLATFORM'] === 'darwin') {
    const home = options.profile ? resolve(options.profile) : join(homedir(), '.lumora/mac')
    const mac = prepareMacProfile({ home, socket: `${pipe}-mac` })
    Object.assign(env, mac, { PATH: [env['PATH'], join(home, 'bin')].join(delimiter) })
  }
  return {
    command: [...programCommand(file), ...switches, ...(options.args ?? [])],
    env,
    devtools: `http://127.0.0.1:${port}`,
    pipe,
    page,
    openDevTools: () => (needsProxy ? proxyDevTools(port, chromiumPort) : () => {}),
  }
}

/** The setting that lets the client sign its meeting tokens; none if the service does not answer. */
export async function sfuKeyOf({ port }: Pick<RunningService, 'port'>): Promise<NodeJS.ProcessEnv> {
  try {
    const reply = await fetch(`http://127.0.0.1:${port}/_control/sfu/key`)
    return { [deployment.sfu.tokenKeyVariable]: ((await reply.json()) as { key: string }).key }
  } catch {
    return {}
  }
}

/** Starts a snapshot of the built client, connected to a service. */
export async function launchClient(options: LaunchOptions = {}): Promise<LaunchedClient> {
  const plan = await planClient(options)
  const { devtools, page } = plan
  const program = startDesktopProgram(plan, options.output)
  void program.ended.then(plan.openDevTools())
  return {
    plan,
    get process() {
      return program.current
    },
    ended: program.ended,
    devtools,
    usable: () => untilUsable(devtools, program.ended, page),
    stop: () => program.stop(),
  }
}

/** The command that runs a built main process. */
export function programCommand(file: string): string[] {
  const main = resolve(root, file)
  if (!usesElectron) return [process.execPath, '--enable-source-maps', main]
  // The package exports the path of the binary, which needs no shell; it downloads it on first use.
  const electron = createRequire(import.meta.url)('electron') as string
  // Electron is given the program's folder, and takes the main file from its package.json.
  let folder = dirname(main)
  while (!existsSync(join(folder, 'package.json')) && folder !== dirname(folder)) folder = dirname(folder)
  const manifest = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as { main?: string }
  const asRoot = process.getuid?.() === 0
  return [
    electron,
    resolve(folder, manifest.main ?? '') === main ? folder : main,
    ...(asRoot ? ['--no-sandbox'] : []),
  ]
}

function startDesktopProgram({ command, env }: ClientPlan, output: LaunchOptions['output']) {
  const stream = typeof output === 'function' ? 'pipe' : (output ?? 'inherit')
  const streams: IOType[] = stream === 'errors' ? ['ignore', 'inherit'] : [stream, stream]
  let stopped = false
  let current: ChildProcess
  let resolveEnded: (code: number | null) => void
  const ended = new Promise<number | null>(resolve => (resolveEnded = resolve))

  function start([command = '', ...rest]: string[]): void {
    let next: string[] | undefined
    current = spawn(command, rest, {
      // A client must find nothing by its working folder.
      cwd: tmpdir(),
      // Editors that are built on Electron set this in their terminals.
      env: { ...env, ELECTRON_RUN_AS_NODE: undefined },
      // Over the channel the client asks to be restarted.
      stdio: ['ignore', ...streams, 'ipc'],
    })
    current.on('message', message => (next = (message as { relaunch: string[] }).relaunch))
    current.on('exit', code => (next && !stopped ? start(next) : resolveEnded(code)))
    if (typeof output !== 'function') return
    for (const each of [current.stdout, current.stderr]) {
      if (each) createInterface({ input: each }).on('line', output)
    }
  }
  start(command)

  return {
    get current() {
      return current
    },
    ended,
    async stop() {
      stopped = true
      // A client that is linked to the add-in only hides at the first request.
      const repeat = setInterval(() => current.kill('SIGTERM'), usesElectron ? 3000 : 500)
      await end(current)
      clearInterval(repeat)
    },
  }
}

/** Starts a stand-in service; `data` keeps its certificate. It ends with this process at the latest. */
export async function launchService(data: string, port = 0): Promise<RunningService> {
  const program = join(snapshotBuild(), 'out/service/main.js')
  const child = spawn(
    process.execPath,
    ['--enable-source-maps', program, `--port=${port}`, `--data=${data}`, `--update-key=${updateKeyFile()}`],
    {
      stdio: ['pipe', 'pipe', 'inherit'],
    },
  )
  const lines = createInterface({ input: child.stdout })
  return new Promise((ready, failed) => {
    child.once('exit', () => failed(new Error('The stand-in service ended before it was ready.')))
    lines.on('line', line => {
      if (!line.startsWith('ready ')) return console.log(line)
      ready({ ...JSON.parse(line.slice('ready '.length)), stop: () => end(child) })
    })
  })
}

/** Connects to a service that is already running on this machine. Its key is trusted without a check. */
export async function joinService(address: string): Promise<RunningService> {
  const port = Number(new URL(address).port)
  const socket = connect({ host: '127.0.0.1', port, rejectUnauthorized: false })
  await once(socket, 'secureConnect')
  const certificate = new X509Certificate(socket.getPeerCertificate(true).raw)
  socket.destroy()
  const key = certificate.publicKey.export({ type: 'spki', format: 'der' })
  const spki = createHash('sha256').update(key).digest('base64')
  return { address, port, spki, greeting: [], stop: async () => {} }
}

/** Runs in the page. Resolves to when its first route was mounted, for which the page sets the mark. */
const usableSince = `new Promise(resolve =>
  new PerformanceObserver(marks => {
    const [mark] = marks.getEntriesByName('page-usable')
    if (mark) resolve(performance.timeOrigin + mark.startTime)
  }).observe({ type: 'mark', buffered: true })
)`

/** Read over DevTools, so the client needs no code for the launcher. Playwright would take five times as long to connect. */
export async function untilUsable(
  devtools: string,
  ended: Promise<unknown>,
  address: string,
): Promise<number> {
  const deadline = Date.now() + 60_000
  let over = false
  void ended.then(() => (over = true))
  while (Date.now() < deadline && !over) {
    const pages = await fetch(`${devtools}/json/list`)
      .then(reply => reply.json() as Promise<{ url: string; webSocketDebuggerUrl: string }[]>)
      .catch(() => [])
    const page = pages.find(({ url }) => url.includes(address))
    const usable = page && (await evaluateIn(page.webSocketDebuggerUrl, usableSince))
    if (typeof usable === 'number') return usable
    await sleep(50)
  }
  throw new Error('The client ended before its page could be used.')
}

/** Undefined if the page closes or navigates meanwhile. */
async function evaluateIn(page: string, expression: string): Promise<unknown> {
  const socket = new WebSocket(page, { perMessageDeflate: false })
  const timer = setTimeout(() => socket.terminate(), 30_000)
  try {
    return await new Promise((resolve, reject) => {
      socket.on('error', reject).on('close', reject)
      socket.on('open', () => {
        const params = { expression, awaitPromise: true, returnByValue: true }
        socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
      })
      socket.on('message', data => {
        const reply = JSON.parse(String(data)) as { result?: { result: { value?: unknown } } }
        resolve(reply.result?.result.value)
      })
    })
  } catch {
    return undefined
  } finally {
    clearTimeout(timer)
    socket.terminate()
  }
}

export async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return
  const ended = once(child, 'exit')
  // On Windows a signal kills at once. The client also quits when its channel closes, the service when its input ends.
  if (process.platform !== 'win32') child.kill('SIGTERM')
  else if (child.connected) child.disconnect()
  else child.stdin?.end()
  const killTimer = setTimeout(() => child.kill('SIGKILL'), 5000)
  await ended
  clearTimeout(killTimer)
}

// Another program could get the same port until the one that it is for listens, so each test worker has its own range.
const portCount = 2500
const firstPort = 10_000 + portCount * (Number(process.env['VITEST_POOL_ID'] ?? 0) % 9)
let portOffset = Math.floor(Math.random() * portCount)

export function freePort(): Promise<number> {
  const port = firstPort + (portOffset++ % portCount)
  return new Promise((found, failed) => {
    const server = createServer()
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? found(freePort()) : failed(error),
    )
    server.listen(port, '127.0.0.1', () => server.close(() => found(port)))
  })
}
