/**
 * npm start -- [--addin] [--devices] [--external-live] [--headless] [--verbose] [--devtools=PORT] [--profile=DIR] [--args="from=addin"] [--service=ADDRESS]
 * npm run dev takes the same options and adds --dev.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import x11, { type XDisplay } from 'x11'
import { answer } from '@/shell/chromium/desktop'
import { buildAll } from './build'
import { ensureCompositor } from './compositor'
import { clientIn, joinService, launchClient, launchService, usesElectron } from './launch'
import { samplePdf } from './sample-pdf'
import { simulatedDevices } from './simulated-devices'
import { launchAddin } from './launch-addin'

/** Reports a usage error in one line and exits. */
function refuse(reason: string): never {
  console.error(reason)
  process.exit(1)
}

function readOptions() {
  try {
    return parseArgs({
      options: {
        addin: { type: 'boolean', default: false },
        devices: { type: 'boolean', default: false },
        'external-live': { type: 'boolean', default: false },
        dev: { type: 'boolean', default: false },
        headless: { type: 'boolean', default: false },
        verbose: { type: 'boolean', default: false },
        devtools: { type: 'string' },
        profile: { type: 'string' },
        args: { type: 'string', default: '' },
        service: { type: 'string' },
      },
    }).values
  } catch (error) {
    return refuse((error as Error).message)
  }
}

/** A DISPLAY without a server behind it, as after a lost SSH connection, counts as none. */
async function hasDisplay(): Promise<boolean> {
  const display = process.env['DISPLAY']
  if (process.platform !== 'linux') return true
  if (!display) return false
  const found = await answer<XDisplay>(reply => x11.createClient({ display }, reply)).catch(() => undefined)
  // The connection stays: a virtual display resets itself, and refuses others meanwhile, when its last one closes.
  found?.client.on('error', () => {})
  return found !== undefined
}

const values = readOptions()
const onMac = process.platform === 'darwin'
if (values.addin && onMac) {
  // The client would talk to the real PowerPoint.
  refuse(
    'On a Mac there is no stand-in PowerPoint. Leave out --addin, and teach from the PDF that is then named.',
  )
}
let headless = values.headless
if (headless && usesElectron) console.log('Electron has no headless mode: the windows are shown.')
if (!headless && !(await hasDisplay())) {
  if (usesElectron) refuse('Electron needs a display. Without one, use "xvfb-run npm start".')
  console.log('No display found: the client runs headless, its windows can be seen over DevTools.')
  headless = true
}

if (!headless && process.platform === 'linux') await ensureCompositor(process.env['DISPLAY']!)

let devFolder: string | undefined
if (values.dev) devFolder = await (await import('./dev-server')).startDevServer()
else await buildAll()

const dataFolder = resolve(values.profile ?? join(homedir(), '.lumora'))
const serviceData = join(dataFolder, 'service')
const service = values.service
  ? await joinService(values.service).catch(() => refuse(`No service answers at ${values.service}`))
  : await launchService(serviceData)
console.log(service.greeting.join('\n'))

const sampleFile = join(dataFolder, 'sample.pdf')
mkdirSync(dataFolder, { recursive: true })
writeFileSync(sampleFile, samplePdf())
console.log(
  values.addin
    ? '4. Or teach from the stand-in PowerPoint: press "Start lesson" (开启授课) there.'
    : `4. Open a PDF with the first button of the bar at the lesson's bottom. Here is one: ${sampleFile}`,
)
// The file dialog hides the folder.
if (onMac) console.log('   To get there in the file dialog, press Cmd+Shift+G and paste that path.')

const client = await launchClient({
  program: devFolder ? clientIn(devFolder) : undefined,
  profile: values.profile,
  devtools: Number(values.devtools) || undefined,
  headless,
  args: words(values.args),
  service,
  env: {
    LUMORA_LINK_GATEWAY: `${service.address}/_host/`,
    ...(values.devices && simulatedDevices()),
    ...(values['external-live'] && { LUMORA_EXTERNAL_LIVE: '1' }),
  },
  output: values.verbose ? 'inherit' : 'errors',
})

const addin = values.addin ? await launchAddin({ client, service, window: !headless }) : undefined

let state: 'starting' | 'ready' | 'ended' = 'starting'
client
  .usable()
  .then(() => {
    state = 'ready'
    const { devtools, pipe } = client.plan
    console.log(
      `ready ${JSON.stringify({ devtools, service: service.address, pipe, addin: addin?.address })}`,
    )
  })
  .catch(() => state === 'ended' || console.error(`No window shows at ${client.devtools}. Is the port free?`))

/** Splits a command line into arguments; double quotes keep spaces inside one. */
function words(line: string): string[] {
  return (line.match(/(?:[^\s"]|"[^"]*")+/g) ?? []).map(word => word.replaceAll('"', ''))
}

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => void Promise.all([addin?.stop(), client.stop()]))
}
const code = await client.ended
if (code === 0 && state === 'starting')
  console.log('The client is already running; its window was brought to the front.')
state = 'ended'
// The add-in starts the client again when it needs it.
await addin?.ended
await service.stop()
process.exit(code ?? 0)
