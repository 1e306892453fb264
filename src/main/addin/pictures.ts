import { isMac } from '@/shared/platform'
import { net } from '@/shell'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { documentsFolder } from '../mac-addin/places'

/** On macOS PowerPoint reads only inside its own container. */
function pictureFolder(): string {
  const container = documentsFolder()
  return isMac() && existsSync(container) ? container : tmpdir()
}

export async function savePicture(ending: string, content: Uint8Array): Promise<string> {
  const path = join(pictureFolder(), `${randomUUID()}.${ending}`)
  await writeFile(path, content)
  return path
}

export async function downloadPicture(address: string) {
  const url = new URL(address)
  if (!/^https?:$/.test(url.protocol)) throw new Error('not a web address')
  const response = await net.fetch(url.href, { signal: AbortSignal.timeout(30_000) })
  if (!response.ok) throw new Error(`HTTP status ${response.status}`)
  const content = new Uint8Array(await response.arrayBuffer())
  const type = response.headers.get('content-type') ?? ''
  return { path: await savePicture(pictureEnding(url, type), content), type, content }
}

/** Addresses come from a model's text, so only a plain ending is taken from them. */
export function pictureEnding({ pathname }: URL, type: string): string {
  return /\.([a-z\d]{1,5})$/i.exec(pathname)?.[1] ?? /^image\/([a-z\d]{1,5})/i.exec(type)?.[1] ?? 'png'
}
