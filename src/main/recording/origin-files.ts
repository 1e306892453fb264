/** The add-in's copies of presentation files. Their paths come from outside, so nothing is taken on trust. */
import { coursewareKind } from '@/shared/courseware-file'
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { lstat, readFile, realpath, unlink } from 'node:fs/promises'
import { isAbsolute, relative, sep } from 'node:path'

const maxSize = 100 * 1024 * 1024

/** Returns the file's size. Throws for anything but a regular presentation file; links are refused too. */
async function checkFile(path: string): Promise<number> {
  const found = isAbsolute(path) && coursewareKind(path) === 'presentation' && (await lstat(path))
  if (!found || !found.isFile()) throw new Error('not a presentation file')
  return found.size
}

export async function hashOriginFile(path: string): Promise<string> {
  await checkFile(path)
  const hash = createHash('sha256')
  for await (const piece of createReadStream(path)) hash.update(piece as Buffer)
  return hash.digest('hex')
}

/** Null for a file that is too large to upload. */
export async function readOriginFile(path: string) {
  if ((await checkFile(path)) > maxSize) return null
  const content = await readFile(path)
  return { content, hash: createHash('sha256').update(content).digest('hex') }
}

const realPaths = (paths: string[]) => Promise.all(paths.map(path => realpath(path).catch(() => path)))

export function isInside(folder: string, file: string): boolean {
  const way = relative(folder, file)
  return !isAbsolute(way) && !way.startsWith(`..${sep}`)
}

/** Deletes a copy. Throws for a file outside the `folders`, and for one of the teacher's `ownFiles`. */
export async function deleteOriginFile(path: string, folders: string[], ownFiles: string[]): Promise<void> {
  await checkFile(path)
  const file = await realpath(path)
  if (!(await realPaths(folders)).some(folder => isInside(folder, file)))
    throw new Error('not a temporary file')
  if ((await realPaths(ownFiles)).some(own => relative(own, file) === '')) throw new Error('not a copy')
  await unlink(file)
}
