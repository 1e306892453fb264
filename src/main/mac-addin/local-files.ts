import type { ToMacAddin } from '@/shared/addin-messages'
import type { LibsSlide } from '@/shared/records/addin'
import { unlink } from 'node:fs/promises'
import { lumo } from '../lumo'
import { exportedFile } from './places'
import { powerPointScript } from './power-point-script'
import { takePictures } from './slides'

type Kind = ToMacAddin<'clearlocalfiles'>['type']

const picturesOf = ({ LocalPath, Background, Shapes = [] }: LibsSlide) => [
  ...[LocalPath, Background?.LocalPath ?? Background?.localPath],
  ...Shapes.map(shape => shape.LocalPath),
]

/** Deletes the pictures that the add-in has exported for a lesson, a deck or a paper. */
export async function clearLocalFiles(type: Kind): Promise<void> {
  if (type === 'lesson') return void (await deletePictures(takePictures()))
  const { collection, paper } = lumo.store.state.addin.libs ?? {}
  await clearSlides((type === 'paper' ? paper : collection)?.Slides ?? [])
}

export async function clearSlides(slides: LibsSlide[]): Promise<void> {
  const isDeleted = await deletePictures(slides.flatMap(picturesOf))
  // At the next upload the add-in would take them for exported already.
  if (isDeleted) powerPointScript.macro('Upload_ClearCache')
}

/** Resolves to false if there was nothing to delete. */
async function deletePictures(paths: (string | undefined)[]): Promise<boolean> {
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
