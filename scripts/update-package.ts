import { zipSync, type Zippable } from 'fflate'
import { sign } from 'node:crypto'
import { existsSync, statSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { programFiles } from '../src/shared/manifest'

/** Zips the built program as an update package. `edit` may change a file's content. */
export async function packUpdate(
  root: string,
  edit = (_name: string, content: Buffer): Buffer => content,
): Promise<Uint8Array> {
  const files: Zippable = {}
  for (const entry of programFiles.filter(name => existsSync(join(root, name)))) {
    const isFolder = statSync(join(root, entry)).isDirectory()
    const names = isFolder ? await readdir(join(root, entry), { recursive: true }) : ['']
    for (const name of names) {
      const path = join(entry, name)
      if (path.endsWith('.map') || statSync(join(root, path)).isDirectory()) continue
      files[`app/${path.replaceAll('\\', '/')}`] = edit(path, await readFile(join(root, path)))
    }
  }
  // The asynchronous form starts a worker for each large file, which takes five times as long.
  return zipSync(files)
}

/** The content of the package's ".sig" file. */
export const signUpdate = (archive: Uint8Array, privateKey: string): string =>
  sign(null, archive, privateKey).toString('base64')
