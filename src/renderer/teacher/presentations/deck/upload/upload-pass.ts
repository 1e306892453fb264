import { sleep } from '@/renderer/common/common-utils'
import { updateSlides } from '@/renderer/features/slides/presentation-calls'
import { slideImageUploader } from '@/renderer/features/slides/slide-image-uploader'
import { SlideStatus } from '@/shared/constants'
import type { Presentation } from '@/shared/records/presentation'

const batchSize = 5
const maxTries = 4
const pause = 50

export interface PassOptions {
  presentation: Presentation
  /** One picture for each build step of the slide, in order. */
  capture: (index: number) => Promise<Blob[]>
  /** The slide that the teacher sees. It goes first. */
  shownIndex: () => number
  /** Aborts when the deck is left. Nothing is sent or stored after that. */
  signal: AbortSignal
}

/**
 * Uploads the slides that have no picture yet, one at a time, and hands them to the service in batches.
 * Resolves to whether the service has them all.
 */
export async function uploadSlides(options: PassOptions): Promise<boolean> {
  const { presentation, shownIndex, signal } = options
  const { slides } = presentation
  const failures = slides.map(() => 0)
  const remaining = () =>
    [...slides.keys()].filter(index => !slides[index]!.key && failures[index]! < maxTries)
  let next = 0
  let uploadCount = 0

  for (let left = remaining(); left.length > 0; left = remaining()) {
    const shown = shownIndex()
    const isShownMissing = left.includes(shown) && failures[shown] === 0
    // The first slide is normally captured before the show begins, so it goes with its batch.
    const hasPriority = isShownMissing && (shown > 0 || next > 0)
    if (!hasPriority && uploadCount > 0 && (uploadCount >= batchSize || left.length <= batchSize)) {
      uploadCount = 0
      await updateSlides(presentation, { signal })
      continue
    }

    const index = isShownMissing ? shown : (left.find(one => one >= next) ?? left[0]!)
    next = index + 1
    try {
      await uploadSlide(index, options)
      uploadCount++
      if (hasPriority) {
        uploadCount = 0
        await updateSlides(presentation, { signal })
      }
    } catch (error) {
      if (signal.aborted) return false
      console.error(`[deck] slide ${index + 1} was not uploaded:`, (error as Error).message)
      if (++failures[index]! === maxTries) console.log('上传失败超过3次了，不再重试了')
    }
    await sleep(pause)
    if (signal.aborted) return false
  }

  const datacompleted = slides.every(slide => slide.key)
  return (await updateSlides(presentation, { signal, datacompleted })) && datacompleted
}

async function uploadSlide(index: number, { presentation, capture, signal }: PassOptions): Promise<void> {
  const slide = presentation.slides[index]!
  const pictures = await capture(index)
  signal.throwIfAborted()
  const keys = await Promise.all(pictures.map(picture => slideImageUploader.upload(picture)))
  if (keys.length > 1) {
    const { qiniuDomain } = slideImageUploader
    slide.shapes = keys.map((key, step) => ({ SlideID: slide.slideId!, key, cover: qiniuDomain + key, step }))
  }
  Object.assign(slide, { key: keys.at(-1), cover: keys.at(-1), status: SlideStatus.UPLOADED })
}
