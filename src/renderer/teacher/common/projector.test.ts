// @vitest-environment jsdom
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { beforeEach, expect, it, vi } from 'vitest'
import { dropWanted, takeProjector, wantToShow } from './projector'

vi.mock('@/renderer/common/bridge', () => ({
  bridge: { platform: 'win32', send() {}, invoke: async () => {} },
}))
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()

const showPdf = (signal: AbortSignal) =>
  takeProjector('pdf', () => dispatch('setPdfURL', { url: 'a', name: 'a.pdf', time: 0 }), signal)

beforeEach(() => dispatch('setPdfURL', null))

// The second `wantToShow` aborts the first signal, and `dropWanted` aborts the second, so both
// takes return before they dispatch a document. Only the third signal is still live when its turn
// comes.
it('shows the document that was chosen last, and none that the teacher has left for something else', async () => {
  const first = wantToShow()
  const second = wantToShow()
  await showPdf(first)
  expect(state.pdfURL).toBeNull()
  dropWanted()
  await showPdf(second)
  expect(state.pdfURL).toBeNull()
  await showPdf(wantToShow())
  expect(state).toMatchObject({ pdfURL: { name: 'a.pdf' }, visibleLesson: true })
})

// The order in the array matters: the add-in's call has no signal and drops whatever is wanted, so
// the document's signal must be created after it. The document's take then queues behind the
// add-in's.
it('covers a show of PowerPoint that has begun, and closes it again for a document chosen in that moment', async () => {
  const cover = vi.fn(() => dispatch('setVisibleAddin', true))
  await Promise.all([takeProjector('addin', cover), showPdf(wantToShow())])
  expect(cover).toHaveBeenCalled()
  expect(state).toMatchObject({ visibleAddin: false, visibleLesson: true, pdfURL: { name: 'a.pdf' } })
})
