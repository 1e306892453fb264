/*
 * Checks the order in which `PageImages` draws when several pages are asked for at once.
 */
import { expect, it, vi } from 'vitest'
import { PageImages } from './page-images'

vi.stubGlobal('URL', { createObjectURL: () => 'blob:page', revokeObjectURL() {} })

it('draws the page that the teacher stopped at before those that were leafed past', async () => {
  const begun: number[] = []
  let finish = () => {}
  const draw = (index: number) => {
    begun.push(index)
    return new Promise<Blob>(resolve => (finish = () => resolve(new Blob())))
  }
  const images = new PageImages({ draw }, new AbortController().signal)
  // Page 0 begins at once and the rest wait. Asking for 1 again moves it behind 2 and 3, and the
  // last goes first: 1, 3, 2.
  for (const index of [0, 1, 2, 3, 1]) void images.get(index)
  for (const count of [1, 2, 3, 4]) {
    // Each drawing replaces `finish`, so the next must have begun before it is called.
    await vi.waitFor(() => expect(begun).toHaveLength(count))
    finish()
  }
  expect(begun).toEqual([0, 1, 3, 2])
  await vi.waitFor(() => expect(images.urls).toEqual(Array(4).fill('blob:page')))
})
