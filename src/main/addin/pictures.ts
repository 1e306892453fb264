/*
 * Downloads pictures into files for the add-in's use. `downloadPicture` fetches with a limit on
 * time and size, works out the ending, and only then writes, so a refused download leaves no file.
 * The caller owns the file; nothing here deletes it.
 */
import { isMac } from '@/shared/platform'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fetchOutside } from '../fetch-outside'
import { documentsFolder } from '../mac-addin/places'

const downloadTimeout = 10_000
const maxBytes = 20 * 1024 * 1024

/** On macOS PowerPoint reads only inside its own container. */
function pictureFolder(): string {
  const container = documentsFolder()
  // Falls back to the temporary folder if the container does not exist.
  return isMac() && existsSync(container) ? container : tmpdir()
}

export async function savePicture(ending: string, content: Uint8Array): Promise<string> {
  // A random name, so that downloads never overwrite each other.
  const path = join(pictureFolder(), `${randomUUID()}.${ending}`)
  await writeFile(path, content)
  return path
}

/** The address comes from outside. */
export async function fetchLimited(address: string) {
  const response = await fetchOutside(address, AbortSignal.timeout(downloadTimeout))
  return {
    url: new URL(address),
    type: response.headers.get('content-type') ?? '',
    content: await readLimited(response),
  }
}

export async function downloadPicture(address: string) {
  const { url, type, content } = await fetchLimited(address)
  const ending = pictureEnding(url, type)
  if (!ending) throw new Error(`not a picture: ${type}`)
  return { path: await savePicture(ending, content), type, content }
}

async function readLimited(response: Response): Promise<Uint8Array<ArrayBuffer>> {
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of response.body ?? []) {
    length += piece.length
    // Counted while the pieces arrive, so an oversized body is dropped early instead of being held
    // whole. Exactly 20 MiB still passes.
    if (length > maxBytes) throw new Error('the picture is too large')
    pieces.push(piece)
  }
  return new Uint8Array(Buffer.concat(pieces))
}

/** Undefined if it is not a picture. Some storage services send no content type; then the address decides. */
export function pictureEnding({ pathname }: URL, type: string): string | undefined {
  const [, ending] = /\.(png|jpe?g|gif|bmp|webp|svg|tiff?)$/i.exec(pathname) ?? []
  // Letters only, so image/svg+xml gives svg.
  const [, subtype] = /^image\/([a-z]{1,5})/i.exec(type) ?? []
  // The type must be an image, application/octet-stream or empty. Then the address's ending goes
  // first and the subtype fills in: a .png sent as text/html gives undefined, an .exe sent as
  // image/webp gives webp.
  return subtype || /^(?:application\/octet-stream|$)/i.test(type) ? (ending ?? subtype) : undefined
}
