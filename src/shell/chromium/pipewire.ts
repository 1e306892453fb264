import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { runtime } from './runtime'

const run = promisify(execFile)
const limits = { timeout: 5000, maxBuffer: 16 * 1024 * 1024 }

interface PipeWireObject {
  id: number
  info?: {
    props?: {
      'application.process.id'?: number
      'client.id'?: number
      'media.class'?: string
      'object.serial': number
    }
  }
}

/** Chromium's streams of the screen's pictures. */
async function listStreams(): Promise<{ id: number; serial: number }[]> {
  const { stdout } = await run('pw-dump', limits)
  // What changes meanwhile comes as a list of its own, before or after that of everything.
  const lists = stdout.split(/\n(?=\[)/).map(list => JSON.parse(list) as PipeWireObject[])
  const objects = lists.flat().map(({ id, info }) => ({ id, ...info?.props }))
  const ours = objects.filter(it => it['application.process.id'] === runtime().browser.pid)
  const clients = new Set<number | undefined>(ours.map(({ id }) => id))
  return objects
    .filter(it => clients.has(it['client.id']) && it['media.class'] === 'Stream/Input/Video')
    .map(({ id, 'object.serial': serial }) => ({ id, serial: serial! }))
}

const streams = () =>
  listStreams().catch((error: unknown) => {
    console.warn("PipeWire's tools failed: %s", error)
    return []
  })

/** The serial number of the one that was opened last; other than ids, they aren't used again. */
export const newestStream = async (): Promise<number> =>
  Math.max(...(await streams()).map(({ serial }) => serial))

/** Chromium 156 often crashes if a picture arrives while it ends a capture. After this none does. */
export async function endStream(serial: number): Promise<void> {
  const stream = (await streams()).find(it => it.serial === serial)
  if (stream) await run('pw-cli', ['destroy', `${stream.id}`], limits).catch(() => {})
}
