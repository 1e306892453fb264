/** A stand-in for the presentation program and its add-in. See README.md. */
import { parseArgs } from 'node:util'
import { Addin } from './addin'
import { serveCalls } from './calls'
import { ClientProcess } from './client-process'
import { MacAddin } from './mac/mac-addin'
import { PipeClient } from './pipe-client'
import type { Program } from './state'

// Other switches are the desktop shell's.
const { values } = parseArgs({ strict: false })
const client = new ClientProcess(JSON.parse(String(values['client'] ?? '[]')) as string[])
const folder = String(values['folder'])

let exit = (): void => process.exit(0)

interface Running {
  addin: Program
  address: string
  connect(): void
  /** Tells the client, and stays away from it. */
  leave(): Promise<void> | void
}

async function onWindows(): Promise<Running> {
  const pipe = new PipeClient(String(values['pipe']))
  const addin = new Addin(pipe, client, String(values['service']), folder)
  const address = await serveCalls(addin, pipe, {
    '/raw': ({ chunks }: { chunks: string[] }) =>
      pipe.writeChunks(chunks.map(chunk => Buffer.from(chunk, 'base64'))),
    '/disconnect': () => pipe.disconnect(),
    '/connect': () => pipe.connect(),
  })
  const leave = () => {
    pipe.send({ op: 'closeconnection' })
    pipe.disconnect()
  }
  return { addin, address, connect: () => pipe.connect(), leave }
}

async function onMac(): Promise<Running> {
  const [port, socket] = [Number(process.env['LUMORA_ADDIN_PORT']) || 9008, process.env['LUMORA_POWERPOINT']!]
  const { HOME } = process.env
  const documents = `${HOME}/Library/Containers/com.microsoft.powerpoint/Data/Documents`
  const addin = new MacAddin({ port, socket, folder: documents }, client)
  const address = await serveCalls(addin, addin.link, {})
  return { addin, address, connect: () => addin.start(), leave: addin.goodbye }
}

async function start(): Promise<void> {
  const isMac = process.env['LUMORA_PLATFORM'] === 'darwin'
  const { addin, address, connect, leave } = await (isMac ? onMac() : onWindows())

  let isClosing = false
  async function close(): Promise<void> {
    if (isClosing) return
    isClosing = true
    await leave()
    await client.stop()
    setTimeout(exit, 50)
  }

  if (values['window']) {
    const { openWindows, quit } = await import('./windows')
    await openWindows(addin, address, () => void close())
    exit = quit
  }
  for (const event of ['SIGINT', 'SIGTERM', 'disconnect']) {
    // The shell's own listeners would quit before the client has been told.
    process.removeAllListeners(event).on(event, () => void close())
  }
  connect()
  console.log(`ready ${JSON.stringify({ address })}`)
}

// Not awaited: Electron becomes ready only after this module has run.
start().catch(error => {
  console.error(error)
  process.exit(1)
})
