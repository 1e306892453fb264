import type { DeckMaster, DeckShape, DeckSlide } from '@/shared/records/collection'
import { pictureOf } from './box-style'

/** The pictures of the slide's master, then those of its layout. Their texts are not drawn. */
export function masterPictures(slide: DeckSlide, masters?: DeckMaster[]): DeckShape[][] {
  const master = masters?.[(slide.MasterIndex ?? 0) - 1]
  const layout = master?.Layouts?.[(slide.LayoutIndex ?? 0) - 1]
  if (!master || !layout) return []
  return [layout.DropMasterShapes ? [] : master.Shapes, layout.Shapes].map(shapes =>
    (shapes ?? []).filter(pictureOf).map(shape => ({ ...shape, Paragraphs: undefined })),
  )
}
