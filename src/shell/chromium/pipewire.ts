import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { runtime } from './runtime'

const run = promisify(execFile)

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

/** Chromium's streams of the screen's pictures. None without PipeWire's tools. */
async function streams(): Promise<{ id: number; serial: number }[]> {
  const { stdout } = await run('pw-dump', { maxBuffer: 16 * 1024 * 1024 }).catch(() => ({ stdout: '[]' }))
  const objects = (JSON.parse(stdout) as PipeWireObject[]).map(({ id, info }) => ({ id, ...info?.props }))
  const chromium = objects.find(({ 'application.process.id': pid }) => pid === runtime().browser.pid)
  return objects
    .filter(it => it['client.id'] === chromium?.id && it['media.class'] === 'Stream/Input/Video')
    .map(({ id, 'object.serial': serial }) => ({ id, serial: serial! }))
}

/** The serial number of the one that was opened last; other than ids, they aren't used again. */
export const newestStream = async (): Promise<number> =>
  Math.max(...(await streams()).map(({ serial }) => serial))

/** Chromium 156 often crashes if a picture arrives while it ends a capture. After this none does. */
export async function endStream(serial: number): Promise<void> {
  const stream = (await streams()).find(it => it.serial === serial)
  if (stream) await run('pw-cli', ['destroy', `${stream.id}`]).catch(() => {})
}
