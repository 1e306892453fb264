// @vitest-environment jsdom
import { createPresentation } from '@/renderer/features/slides/presentation-calls'
import { expect, it, vi } from 'vitest'
import { createUntilAnswered } from './create-until-answered'

vi.mock('@/renderer/features/slides/presentation-calls')

it('reports once that the service takes long, but not for a document that was closed', async () => {
  vi.useFakeTimers()
  // The call never settles, so only the 10 s timer can report a delay.
  vi.mocked(createPresentation).mockReturnValue(new Promise(() => {}))
  const [onDelayed, onDelayedClosed, closing] = [vi.fn(), vi.fn(), new AbortController()]
  const presentation = { slides: [] }
  void createUntilAnswered(presentation, { signal: new AbortController().signal, onDelayed })
  void createUntilAnswered(presentation, { signal: closing.signal, onDelayed: onDelayedClosed })
  // Aborted before the timer fires. The timer still runs, but finds the signal aborted and stays
  // silent.
  closing.abort()
  // Six times the limit, which leaves room for a second report to show up.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onDelayed).toHaveBeenCalledOnce()
  expect(onDelayedClosed).not.toHaveBeenCalled()
})
