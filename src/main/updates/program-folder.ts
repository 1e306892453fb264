import { unzipSync } from 'fflate'
import { cpSync, existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve, sep } from 'node:path'

/**
 * The folder of the installed client in which its program lies, and beside it, while an update is under way,
 * the next program and the one before.
 */
const placesIn = (resources: string) => ({
  app: resolve(resources, 'app'),
  backup: resolve(resources, 'app.back'),
  next: resolve(resources, 'app.new'),
})

/** Unpacks an update beside the running program. On failure it removes what it has written. */
export async function unpackUpdate(resources: string, archive: Uint8Array): Promise<void> {
  const { next } = placesIn(resources)
  await rm(next, { recursive: true, force: true })
  try {
    // The asynchronous form starts a worker for each large file, which blocks this process for longer.
    const files = unzipSync(archive)
    if (!files['app/package.json']) throw new Error('the package holds no program')
    // Together: flushing takes long, and the disk does it for several files at once.
    const written = await Promise.allSettled(
      Object.entries(files).map(async ([name, content]) => {
        if (name.endsWith('/')) return
        const file = placeInside(next, name)
        await mkdir(dirname(file), { recursive: true })
        // Flushed to disk, so that a power cut can't leave a half-written program.
        await writeFile(file, content, { flush: true })
      }),
    )
    const failed = written.find(one => one.status === 'rejected')
    if (failed) throw failed.reason
  } catch (error) {
    await rm(next, { recursive: true, force: true })
    throw error
  }
}

/** Where an entry of the package goes. Its name comes from outside and may not lead out of the folder. */
function placeInside(folder: string, name: string): string {
  const file = resolve(folder, name.replaceAll('\\', '/'))
  if (!file.startsWith(folder + sep)) throw new Error(`the package reaches out of its folder: ${name}`)
  return file
}

/** Puts the unpacked update in the program's place and keeps the program as the backup. */
export function switchProgram(resources: string): void {
  const { app, backup, next } = placesIn(resources)
  if (!existsSync(join(next, 'app'))) throw new Error('no update is unpacked')
  // The package only adds to the other folders, so the previous program still works with them.
  for (const name of readdirSync(next).filter(name => name !== 'app')) {
    cpSync(join(next, name), join(resources, name), { recursive: true })
  }
  rmSync(backup, { recursive: true, force: true })
  renameSync(app, backup)
  try {
    renameSync(join(next, 'app'), app)
  } catch (error) {
    renameSync(backup, app)
    throw error
  }
  rmSync(next, { recursive: true, force: true })
}

/** Recovers from an interrupted update: restores the program and removes partial files. */
export function recoverProgramFolder(resources: string): void {
  const { app, backup, next } = placesIn(resources)
  if (!existsSync(app) && existsSync(backup)) renameSync(backup, app)
  rmSync(next, { recursive: true, force: true })
}
