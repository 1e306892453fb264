import type { ToMacAddin } from '@/shared/addin-messages'
import type { LibsSlide } from '@/shared/records/addin'
import { lumo } from '../lumo'
import { deletePictures } from './places'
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
