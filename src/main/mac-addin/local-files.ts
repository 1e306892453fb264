import type { ToMacAddin } from '@/shared/addin-messages'
import type { LibsSlide } from '@/shared/records/addin'
import { unlink } from 'node:fs/promises'
import { lumo } from '../lumo'
import { exportedFile } from './places'
import { takePictures } from './slides'

type Kind = ToMacAddin<'clearlocalfiles'>['type']

function pathsOf(type: Kind): (string | undefined)[] {
  if (type === 'lesson') return takePictures()
  const { collection, paper } = lumo.store.state.addin.libs ?? {}
  const shapes = ({ Shapes = [] }: LibsSlide) => Shapes.map(({ LocalPath }) => LocalPath)
  if (type === 'paper') return (paper?.Slides ?? []).flatMap(shapes)
  return (collection?.Slides ?? []).flatMap(slide => {
    const { LocalPath, Background } = slide
    return [LocalPath, Background?.LocalPath ?? Background?.localPath, ...shapes(slide)]
  })
}

/** Deletes the pictures that the add-in has exported for a lesson, a deck or a paper. */
export async function clearLocalFiles(type: Kind): Promise<void> {
  for (const path of new Set(pathsOf(type))) {
    const file = await exportedFile(path)
    if (!file) continue
    await unlink(file).then(
      () => console.log(file, '文件已成功删除'),
      error => console.error('删除文件失败:', error),
    )
  }
}
