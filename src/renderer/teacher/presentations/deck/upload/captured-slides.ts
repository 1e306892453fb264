import { slideImageUploader } from '@/renderer/features/slides/slide-image-uploader'
import type { Slide } from '@/shared/records/presentation'

/** One picture for each build step of a slide, in order, until the storage has them. */
export const captured = new WeakMap<Slide, Blob[]>()

export async function storeCaptured(slide: Slide): Promise<void> {
  const pictures = captured.get(slide)!
  const keys = await Promise.all(pictures.map(picture => slideImageUploader.upload(picture)))
  if (keys.length > 1) {
    const { qiniuDomain } = slideImageUploader
    slide.shapes = keys.map((key, step) => ({ SlideID: slide.slideId!, key, cover: qiniuDomain + key, step }))
  }
  Object.assign(slide, { key: keys.at(-1), cover: keys.at(-1) })
  captured.delete(slide)
}
