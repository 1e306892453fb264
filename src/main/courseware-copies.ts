/** The PDFs of a lesson. They are copied, because a USB stick or network drive may be gone before the lesson's end. */
import { app, chosenFileAddress } from '@/shell'
import { randomUUID } from 'node:crypto'
import { setMaxListeners } from 'node:events'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { lumo } from './lumo'

interface ServedFile {
  /** Of the copy, once that is whole. */
  path: string
  copying?: Promise<boolean>
}

/** A network drive may fail for a moment. */
const attempts = 4

const folder = () => join(app.getPath('userData'), 'courseware')
const servedFiles = new Map<string, ServedFile>()
let lesson = new AbortController()

/** A client that was killed has left its copies. */
export function removeCopiesAfterLessons(): void {
  void rm(folder(), { recursive: true, force: true }).catch(logFailure)
  lumo.store.subscribe(({ type }) => {
    if (type !== 'reset') return
    lesson.abort()
    lesson = new AbortController()
  })
}

/** Returns the address at which a page can read the file, and later its copy. */
export function serveCourseware(path: string): string {
  const file = { path }
  const url = chosenFileAddress(file)
  servedFiles.set(url, file)
  return url
}

/** Resolves to false if the file is gone before its copy is whole. The next call then tries again. */
export async function copyCourseware(url: string): Promise<boolean> {
  const file = servedFiles.get(url)
  if (!file) return true
  file.copying ??= copy(file, lesson.signal)
  const isSafe = await file.copying
  if (!isSafe) file.copying = undefined
  return isSafe
}

async function copy(file: ServedFile, signal: AbortSignal): Promise<boolean> {
  const source = file.path
  const target = join(folder(), randomUUID())
  const remove = () => rm(target, { force: true, maxRetries: 5, retryDelay: 1000 }).catch(logFailure)
  setMaxListeners(0, signal) // a lesson can have many documents
  signal.addEventListener('abort', () => void remove())
  await mkdir(folder(), { recursive: true, mode: 0o700 })
  for (let attempt = 1; attempt <= attempts; attempt++) {
    try {
      const { size } = await stat(source)
      const start = await stat(target).then(
        ({ size }) => size,
        () => 0,
      )
      const rest = createReadStream(source, { start, highWaterMark: 2 ** 20 })
      await pipeline(rest, createWriteStream(target, { flags: 'a' }), { signal })
      if ((await stat(target)).size === size) {
        file.path = target
        return true
      }
    } catch (error) {
      logFailure(error)
      // The disk is full: the lesson goes on from the file itself.
      if ((error as NodeJS.ErrnoException).syscall?.startsWith('write')) {
        await remove()
        return true
      }
    }
    if (signal.aborted) break
    await pause(500)
  }
  await remove()
  return false
}

const logFailure = (error: unknown) => console.error('[courseware] copy:', error)
