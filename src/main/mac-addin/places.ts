/** Where the add-in on macOS keeps its files. */
import { app } from '@/shell'
import { existsSync } from 'node:fs'
import { lstat, realpath, unlink } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { isInside } from '../recording/origin-files'

/** PowerPoint may only write here. The add-in exports its pictures into it. */
export const documentsFolder = (): string =>
  `${homedir()}/Library/Containers/com.microsoft.powerpoint/Data/Documents/`

export const addinFolder = (): string => join(homedir(), 'Library/Group Containers/UBF8T346G9.Office')
export const addinFile = (): string => join(addinFolder(), 'Lumora.ppam')
export const scriptFolder = (): string =>
  join(homedir(), 'Library/Application Scripts/com.microsoft.Powerpoint')

/** The application bundle's folder, to which the add-in's delivery adds its files. */
export const resources = (): string => dirname(app.getAppPath())
export const hasDelivery = (): boolean =>
  ['Lumora.ppam', 'lumora.scpt', 'install.applescript'].every(name => existsSync(join(resources(), name)))

/**
 * The real path of a file that a message names, or undefined if there is none in the add-in's folder. Any program of
 * this computer can send messages, and the files that they name are uploaded and deleted.
 */
export async function exportedFile(path: unknown): Promise<string | undefined> {
  if (typeof path !== 'string' || !path) return undefined
  try {
    const [folder, file] = await Promise.all([realpath(documentsFolder()), realpath(path)])
    return isInside(folder, file) && (await lstat(file)).isFile() ? file : undefined
  } catch {
    return undefined
  }
}

/** Resolves to false if there was nothing to delete. */
export async function deletePictures(paths: (string | undefined)[]): Promise<boolean> {
  let isDeleted = false
  for (const path of new Set(paths)) {
    const file = await exportedFile(path)
    if (!file) continue
    isDeleted = true
    await unlink(file).then(
      () => console.log(file, '文件已成功删除'),
      error => console.error('删除文件失败:', error),
    )
  }
  return isDeleted
}
