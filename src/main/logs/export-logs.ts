import { zip, type AsyncZippable } from 'fflate'
import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'

const archiveName = 'LumoraLog.zip'

const isWanted = (name: string) => /\.(log|dmp)/i.test(name)

/**
 * Packs all logs and crash dumps of the log folder and of the folders directly in it, side by side, into one
 * archive in another folder.
 */
export async function exportLogs(logFolder: string, target: string): Promise<void> {
  const archive = await promisify<AsyncZippable, Uint8Array>(zip)(await collect(logFolder))
  // An existing archive is kept until the new one is complete.
  const unfinished = join(target, `${archiveName}.part`)
  try {
    await writeFile(unfinished, archive)
    await rename(unfinished, join(target, archiveName))
  } catch (error) {
    await rm(unfinished, { force: true })
    throw error
  }
}

async function collect(logFolder: string): Promise<AsyncZippable> {
  const entries = await readdir(logFolder, { withFileTypes: true })
  const folders = entries.filter(entry => entry.isDirectory()).map(({ name }) => join(logFolder, name))
  const files: AsyncZippable = {}
  // The log folder comes last: its own file wins if two have the same name.
  for (const folder of [...folders, logFolder]) {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      if (entry.isFile() && isWanted(entry.name)) files[entry.name] = await readFile(join(folder, entry.name))
    }
  }
  return files
}
