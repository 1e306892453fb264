/** The temporary files from which the presentation program takes an exercise's pictures and audio. */
import type { ExerciseFile } from '@/shared/channels/authoring'
import { unlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { downloadFile } from './download'
import { lumo } from './lumo'

const downloadTimeout = 30_000
const saved = new Set<string>()

/** What follows the last point or slash, without any character that could lead out of the folder. */
function getExtension(address: string): string {
  if (address.startsWith('data:image')) return 'png'
  return address.slice(Math.max(address.lastIndexOf('.'), address.lastIndexOf('/')) + 1)
}

export function fileName({ problemId, entry, address }: ExerciseFile): string {
  const safe = (text: string) => text.replace(/[^\w.-]/g, '_')
  return `tmp${safe(String(problemId))}-${Number(entry)}.${safe(getExtension(address))}`
}

/** Returns null if the file cannot be fetched or written. */
export async function saveExerciseFile(file: ExerciseFile): Promise<string | null> {
  const folder = lumo.store.state.addin.localPath
  if (!folder) throw new Error('the add-in has no folder')
  const path = join(folder, fileName(file))
  try {
    await (file.address.startsWith('data:') ? saveBase64Image : downloadImage)(file.address, path)
  } catch (error) {
    console.error('保存图片失败:', error)
    return null
  }
  saved.add(path)
  console.log('图片已保存到', path)
  return path
}

async function saveBase64Image(address: string, path: string): Promise<void> {
  const [, data] = /^data:image[^,]*;base64,(.*)$/s.exec(address) ?? []
  if (!data) throw new Error('not a picture in Base64')
  await writeFile(path, data, 'base64')
}

async function downloadImage(address: string, path: string): Promise<void> {
  await downloadFile(address, path, { isOutside: true, signal: AbortSignal.timeout(downloadTimeout) })
}

/** Also deletes what is left of earlier exercises that the add-in never answered for. */
export async function removeTmpFile(): Promise<void> {
  const paths = [...saved]
  saved.clear()
  await Promise.all(
    paths.map(path =>
      unlink(path).then(
        () => console.log('文件已成功删除', path),
        error => console.error('删除文件失败:', error),
      ),
    ),
  )
}
