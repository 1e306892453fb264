import { sleep } from '@/renderer/common/common-utils'
import { updateSlides } from '@/renderer/features/slides/presentation-calls'
import type { Presentation } from '@/shared/records/presentation'

const batchSize = 5
const maxTries = 4
const pause = 50

export interface PassOptions {
  presentation: Presentation
  /** Captures a slide and puts it into the storage. Resolves to whether that worked. */
  upload: (index: number) => Promise<boolean>
  /** The slide that the teacher sees. It goes first. */
  shownIndex: () => number
  /** Aborts when the deck is left, which ends the pass. */
  signal: AbortSignal
}

/**
 * Uploads the slides that have no picture yet, one at a time, and hands them to the service in batches.
 * Resolves to whether the service has them all.
 */
export async function uploadSlides({
  presentation,
  upload,
  shownIndex,
  signal,
}: PassOptions): Promise<boolean> {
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
    if (await upload(index)) {
      uploadCount++
      if (hasPriority) {
        uploadCount = 0
        await updateSlides(presentation, { signal })
      }
    } else if (++failures[index]! === maxTries) {
      console.log('上传失败超过3次了，不再重试了')
    }
    await sleep(pause)
    if (signal.aborted) return false
  }

  const datacompleted = slides.every(slide => slide.key)
  return (await updateSlides(presentation, { signal, datacompleted })) && datacompleted
}
