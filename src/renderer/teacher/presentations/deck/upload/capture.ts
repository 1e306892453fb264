import { sleep } from '@/renderer/common/common-utils'
import { encodePicture } from '@/renderer/common/encode-picture'
import type { CollectionDeck } from '@/shared/records/collection'
import { snapdom } from '@zumer/snapdom'
import { pictureOf } from '../slide/box-style'

/** A picture or a font that has not arrived by then is left out. */
const loadTimeout = 10_000

/** Resolves to whether everything has loaded. */
async function settled(loads: Promise<unknown>[]): Promise<boolean> {
  const results = await Promise.race([Promise.allSettled(loads), sleep(loadTimeout)])
  return results?.every(({ status }) => status === 'fulfilled') ?? false
}

/** Resolves when each of the shapes' pictures has loaded or failed. */
export async function loadPictures({ Slides }: CollectionDeck): Promise<void> {
  const urls = new Set(Slides.flatMap(slide => slide.Shapes ?? []).flatMap(shape => pictureOf(shape) ?? []))
  const load = (src: string) =>
    new Promise(done => Object.assign(new Image(), { onload: done, onerror: done, src }))
  await settled([...urls].map(load))
}

/** A JPEG of a slide box that is laid out in the page. `onMissing` is called if one of its pictures has not loaded. */
export async function captureBox(box: HTMLElement, onMissing: () => void): Promise<Blob> {
  // Reading the size lays the box out, which starts the loading of its fonts.
  const { offsetWidth: width, offsetHeight: height } = box
  if (!width || !height) throw new Error('The frame is not laid out.')
  const images = [...box.querySelectorAll('img')].map(image => image.decode())
  if (!(await settled([document.fonts.ready, ...images]))) onMissing()
  const canvas = await snapdom.toCanvas(box, {
    width,
    height,
    dpr: 1,
    backgroundColor: '#fff',
    placeholders: false,
    excludeStyleProps: /^--/,
    // Yields between frames, so that the show stays smooth.
    fast: false,
  })
  const bitmap = await createImageBitmap(canvas)
  canvas.width = 0 // frees its pixels now rather than at the next garbage collection
  return encodePicture(bitmap, 'image/jpeg', 1)
}
