/** A stand-in for the presentation program and its add-in. See README.md. */
import { parseArgs } from 'node:util'
import { Addin } from './addin'
import { serveCalls } from './calls'
import { ClientProcess } from './client-process'
import { PipeClient } from './pipe-client'

// Other switches are the desktop shell's.
const { values } = parseArgs({ strict: false })
const pipe = new PipeClient(String(values['pipe']))
const client = new ClientProcess(JSON.parse(String(values['client'] ?? '[]')) as string[])
const addin = new Addin(pipe, client, String(values['service']), String(values['folder']))

let exit = (): void => process.exit(0)

async function close(): Promise<void> {
  pipe.send({ op: 'closeconnection' })
  pipe.disconnect()
  await client.stop()
  setTimeout(exit, 50)
}

async function start(): Promise<void> {
  const address = await serveCalls(addin, pipe)
  if (values['window']) {
    const { openWindows, quit } = await import('./windows')
    await openWindows(addin, address, () => void close())
    exit = quit
  }
  for (const event of ['SIGINT', 'SIGTERM', 'disconnect']) {
    // The shell's own listeners would quit before the client has been told.
    process.removeAllListeners(event).on(event, () => void close())
  }
  pipe.connect()
  console.log(`ready ${JSON.stringify({ address })}`)
}

// Not awaited: Electron becomes ready only after this module has run.
start().catch(error => {
  console.error(error)
  process.exit(1)
})
