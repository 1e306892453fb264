/*
 * Runs `uploadSlides` against a fake service and writes each capture and each call into one list,
 * so that a case can state the whole order as a string. A fake `upload` also plays the teacher: it
 * moves the shown slide, fails or leaves the deck at a given slide number.
 */
import { SlideStatus } from '@/shared/constants'
import type { Presentation } from '@/shared/records/presentation'
import { expect, it, vi } from 'vitest'
import { uploadSlides } from './upload-pass'

/** Slide numbers as they are captured, and "update" or "complete" for each call to the service. */
const events = vi.hoisted((): (number | string)[] => [])

// With no real pause between slides, the cases run without waiting.
vi.mock('@/renderer/common/common-utils', () => ({ sleep: () => Promise.resolve() }))
vi.mock('@/renderer/features/slides/presentation-calls', () => ({
  updateSlides(_: unknown, { datacompleted }: { datacompleted?: boolean }) {
    events.push(datacompleted ? 'complete' : 'update')
    return Promise.resolve(true)
  },
}))

// In the third case slide 1 fails at first and gives way to 2 and 3, then gets its other three
// tries. The last "update" is the closing call, which can't report completion while a key is
// missing.
it.for([
  {
    name: 'in batches, and one by one near the end',
    expected: '1 2 3 4 5 update 6 7 update 8 update 9 update 10 update 11 update 12 complete',
  },
  {
    name: 'the slide that the teacher jumps to next, and at once',
    jump: { during: 4, to: 10 },
    expected: '1 2 3 4 10 update 11 12 update 5 update 6 update 7 update 8 update 9 complete',
  },
  {
    name: 'all others when the shown slide can’t be captured',
    length: 3,
    broken: 1,
    expected: '1 2 update 3 update 1 1 1 update',
  },
  { name: 'nothing more once the deck is left', leftDuring: 2, expected: '1 2' },
])('uploads $name', async ({ length = 12, jump, broken, leftDuring, expected }) => {
  // Emptied in place, because the mock holds on to this same array.
  events.length = 0
  const presentation: Presentation = {
    slides: Array.from({ length }, () => ({ key: '', status: SlideStatus.INIT })),
  }
  const lifetime = new AbortController()
  let shown = 1

  function upload(index: number): Promise<boolean> {
    const number = index + 1
    events.push(number)
    if (number === jump?.during) shown = jump.to
    if (number === leftDuring) lifetime.abort()
    // The key is what takes a slide off the remaining ones; a broken slide never gets it.
    if (number !== broken) presentation.slides[index]!.key = 'key'
    return Promise.resolve(number !== broken)
  }

  const isComplete = await uploadSlides({
    presentation,
    upload,
    shownIndex: () => shown - 1,
    signal: lifetime.signal,
  })
  expect(events.join(' ')).toBe(expected)
  expect(isComplete).toBe(expected.endsWith('complete'))
})
